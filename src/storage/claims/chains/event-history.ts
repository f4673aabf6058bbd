import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { MutationResult } from '@/protocol/push'

export const GONE_FROM_SERVER = '云端缺少活跃流水基线，不能重建或复活'

/**
 * Parts the events of one record, given in order, into those that the server has booked and those that never reached it.
 * Nothing goes on behind a change that was called off, or of which nobody knows what became.
 */
export function splitHistory<Event extends OutboxEvent>(
  events: Event[],
  results: MutationResult[],
  refusal: string,
): { booked: Event[]; missing: Event[] } {
  const states = events.map(({ sync_id }) => {
    const result = results.find((other) => other.sync_id === sync_id)
    return result?.matched_request ? result.state : undefined
  })
  const first = states.indexOf('NOT_RECEIVED')
  if (first < 0) return { booked: events, missing: [] }
  const isWhole = states.every((state, index) => state === (index < first ? 'COMPLETED' : 'NOT_RECEIVED'))
  if (!isWhole) throw new Failure(refusal)
  return { booked: events.slice(0, first), missing: events.slice(first) }
}

/** The events whose id or whose place in the order another one has, too. */
export const findRepeats = <Event extends OutboxEvent>(events: Event[]): Event[] =>
  events.filter((event) =>
    events.some(
      (other) => other !== event && (other.sync_id === event.sync_id || other.local_seq === event.local_seq),
    ),
  )
