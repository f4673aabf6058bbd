import type { OutboxEvent } from '@/ledger/types'

/** An event as the server gets it. */
export type PushedEvent = Pick<
  OutboxEvent,
  'sync_id' | 'action' | 'entity_type' | 'payload' | 'client_timestamp'
>

export const toPushedEvent = (event: OutboxEvent): PushedEvent => ({
  sync_id: event.sync_id,
  action: event.action,
  entity_type: event.entity_type,
  payload: event.payload,
  client_timestamp: event.client_timestamp,
})

const EMPTY_REQUEST = bytesOf({ events: [] })

/** The first events that fit into one request. One that is too large alone goes alone. */
export function fitPushBatch(events: OutboxEvent[], mostEvents: number, mostBytes: number): OutboxEvent[] {
  if (mostBytes === Infinity) return events.slice(0, mostEvents)
  let size = EMPTY_REQUEST
  const end = events.findIndex((event, index) => {
    // The comma between two events.
    size += bytesOf(toPushedEvent(event)) + 1
    return index === mostEvents || (index > 0 && size > mostBytes)
  })
  return end < 0 ? events : events.slice(0, end)
}

function bytesOf(value: unknown) {
  return new TextEncoder().encode(JSON.stringify(value)).length
}
