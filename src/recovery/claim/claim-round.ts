import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { MutationResult } from '@/protocol/push'
import { groupEvents } from '@/storage/claims/chains/plan-resume-chains'

/** As many changes of a package as one claim takes. */
export interface ClaimRound {
  events: OutboxEvent[]
  /** How many follow in the next one. */
  later: number
}

const MOST_EVENTS = 500

/**
 * Takes whole records in their order. `askStates` tells what became of the changes: what an earlier round has brought to the
 * server makes room for the others.
 */
export async function nextRound(
  events: OutboxEvent[],
  askStates: () => Promise<MutationResult[]>,
): Promise<ClaimRound> {
  if (events.length <= MOST_EVENTS) return { events, later: 0 }
  const open = new Set((await askStates()).flatMap((result) => (isSettled(result) ? [] : result.sync_id)))
  const countOpen = (some: OutboxEvent[]) => some.filter(({ sync_id }) => open.has(sync_id)).length

  const round: OutboxEvent[] = []
  for (const record of groupEvents(events).filter(countOpen)) {
    if (round.length + record.length > MOST_EVENTS) break
    round.push(...record)
  }
  if (open.size && !round.length)
    throw new Failure(`同一笔流水有超过 ${MOST_EVENTS} 次改动，仍保留在恢复材料中`)
  return { events: round, later: open.size - countOpen(round) }
}

const isSettled = ({ state, matched_request }: MutationResult) =>
  matched_request && (state === 'COMPLETED' || state === 'CANCELLED')
