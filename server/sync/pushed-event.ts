import { createHash } from 'node:crypto'
import { canonicalJson } from '@/base/canonical-json'
import { AddressedEvent, SentEvent } from '@/protocol/events'
import { Id } from '@/protocol/fields'
import { isLike } from '../requests/descriptions'
import { isTooLarge } from './record-rules'

export const isSentEvent = isLike(SentEvent)
export const isId = isLike(Id)
const isLikeAddressedEvent = isLike(AddressedEvent)

export const isAddressedEvent = (event: SentEvent): event is AddressedEvent => isLikeAddressedEvent(event)

/** Names the content of a request: two events with one id are the same only if their digests are. */
export function digestOf(event: SentEvent): string {
  const { sync_id, action, entity_type, payload, client_timestamp } = event as AddressedEvent
  const request = { sync_id, action, entity_type, payload, client_timestamp }
  // To sort what is too large takes long, and it is refused, whatever it holds.
  const content = isTooLarge(request) ? { sync_id } : request
  return createHash('sha256').update(canonicalJson(content)).digest('hex')
}

/** The records, categories or accounts that the device has changed on its side, in expectation of this event. */
export function touchedIds({ entity_type, payload }: AddressedEvent): string[] {
  const { id, related_ids, orders } = payload
  // Nobody has checked these lists yet. A record has two legs at most, and one event sorts no more than 500.
  const others =
    entity_type === 'transaction'
      ? listOf(related_ids).slice(0, 2)
      : listOf(orders)
          .slice(0, 500)
          .map((order) => order?.id)
  return [...new Set([id, ...others])].filter(isId)
}

const listOf = (value: unknown): any[] => (Array.isArray(value) ? value : [])
