import type { OutboxEvent, PushedEvent } from '@/ledger/outbox-event'

export const toPushedEvent = (event: OutboxEvent) =>
  ({
    sync_id: event.sync_id,
    action: event.action,
    entity_type: event.entity_type,
    payload: event.payload,
    client_timestamp: event.client_timestamp,
  }) as PushedEvent

const UTF_8 = new TextEncoder()
const EMPTY_REQUEST = '{"events":[]}'.length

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

/** How long it is on its way. */
export function bytesOf(value: unknown) {
  return UTF_8.encode(JSON.stringify(value)).length
}
