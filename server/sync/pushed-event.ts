import { createHash } from 'node:crypto'
import { canonicalJson } from '@/ledger/canonical-json'
import type { OutboxAction, OutboxEntity } from '@/ledger/types'

/** Whatever a device sent under an id of its own. */
export interface SentEvent {
  sync_id: string
  action?: unknown
  entity_type?: unknown
  payload?: unknown
  client_timestamp?: unknown
}

/** A change that a device made, perhaps long ago and without a network. */
export interface PushedEvent extends SentEvent {
  action: OutboxAction
  entity_type: OutboxEntity
  payload: Record<string, unknown> & { book_id: string }
  client_timestamp: number
}

const ACTIONS: unknown[] = ['CREATE', 'UPDATE', 'DELETE'] satisfies OutboxAction[]
const ENTITIES: unknown[] = ['transaction', 'category', 'account', 'account_adjust'] satisfies OutboxEntity[]
const LONGEST_ID = 255
const LATEST_TIMESTAMP = 8.64e15

export const isSentEvent = (event: unknown): event is SentEvent => isObject(event) && isId(event.sync_id)

export function isPushedEvent(event: SentEvent): event is PushedEvent {
  const { action, entity_type, payload, client_timestamp } = event
  const isTime =
    Number.isSafeInteger(client_timestamp) && Math.abs(Number(client_timestamp)) <= LATEST_TIMESTAMP
  const hasBook = isObject(payload) && isId(payload.book_id)
  return hasBook && isTime && ACTIONS.includes(action) && ENTITIES.includes(entity_type)
}

/** Names the content of a request: two events with one id are the same only if their digests are. */
export function digestOf({ sync_id, action, entity_type, payload, client_timestamp }: SentEvent): string {
  const request = canonicalJson({ sync_id, action, entity_type, payload, client_timestamp })
  return createHash('sha256').update(request).digest('hex')
}

/** The records, categories or accounts that the device has changed on its side, in expectation of this event. */
export function touchedIds({ payload }: PushedEvent): string[] {
  const { id, related_ids, orders } = payload
  const others = Array.isArray(orders) ? orders.map((order) => order?.id) : related_ids
  return [...new Set([id, ...(Array.isArray(others) ? others : [])])].filter(isId)
}

export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Ids are printable ASCII, so that every device and the database sort them alike. */
export const isId = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= LONGEST_ID && /^[!-~]+$/.test(value)
