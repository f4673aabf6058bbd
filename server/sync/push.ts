import { Failure } from '@/base/failure'
import type { OutboxEntity } from '@/ledger/outbox-event'
import { MISSING, rightTo } from '@/ledger/rights'
import type { SentEvent } from '@/protocol/events'
import type { RejectedEvent, SyncPushResult } from '@/protocol/push'
import { BOOK_LEFT, findMembership, hasLeft } from '../books/books'
import { openJournal } from '../journal/journal'
import { capabilitiesOf } from '../books/rights'
import type { Database } from '../database/database'
import { pause, PORTION_MS } from '../requests/in-turns'
import { bookAdjustment } from './book-adjustment'
import { bookMetadata } from './book-metadata'
import { bookRecord } from './book-record'
import { Rejection, type Booking } from './booking'
import { findMutation, isOthersMutation, keepMutation, type Outcome } from './mutations'
import { digestOf, isAddressedEvent, isSentEvent } from './pushed-event'
import { isTooLarge } from './record-rules'
import { repeatChangedRows, repeatRows } from './repeat-rows'

const BOOKINGS: Record<OutboxEntity, (booking: Booking) => void> = {
  transaction: bookRecord,
  category: (booking) => bookMetadata(booking, 'category'),
  account: (booking) => bookMetadata(booking, 'account'),
  account_adjust: bookAdjustment,
}

/** The events after which their device has to be told of some rows once more. */
interface Told {
  refused: SentEvent[]
  /** Booked before. */
  known: SentEvent[]
}

/**
 * Books what a device sends, in its order: each event by itself, and once only. Others are heard in between, and to them a
 * long push is like several short ones.
 */
export async function pushEvents(
  database: Database,
  userId: string,
  events: unknown[],
): Promise<SyncPushResult> {
  const result: SyncPushResult = { processed_sync_ids: [], rejected: [] }
  const waiting = [...events]
  while (waiting.length) {
    pushPortion(database, userId, waiting, result)
    if (waiting.length) await pause()
  }
  return result
}

/**
 * Takes the first of the waiting events. The transaction around them spares hundreds of waits for the disk; within it each
 * event still succeeds or fails alone.
 */
function pushPortion(
  database: Database,
  userId: string,
  waiting: unknown[],
  { processed_sync_ids, rejected }: SyncPushResult,
) {
  const told: Told = { refused: [], known: [] }
  const begun = performance.now()
  database.transaction(() => {
    while (waiting.length && performance.now() - begun < PORTION_MS) {
      const event = waiting.shift()
      if (!isSentEvent(event)) {
        rejected.push({ sync_id: null, code: 'INVALID', message: '操作缺少有效标识' })
        continue
      }
      const refusal = receive(database, userId, event, told)
      if (refusal) rejected.push({ sync_id: event.sync_id, ...refusal })
      else processed_sync_ids.push(event.sync_id)
    }
    repeatRows(database, userId, told.refused)
    repeatChangedRows(database, userId, told.known)
  })
}

function receive(
  database: Database,
  userId: string,
  event: SentEvent,
  told: Told,
): Omit<RejectedEvent, 'sync_id'> | undefined {
  try {
    const { code, message } = database.transaction(() => settle(database, userId, event, told))
    return code ? { code, message: message! } : undefined
  } catch (error) {
    console.error('An event could not be booked:', error)
    // Nothing of the event was kept, and the device takes this code as a request to send it again.
    return { code: 'SYNC_FAILED', message: '服务器暂时无法入账，请稍后重试' }
  }
}

/** Adds the event to those `refused` unless its sender has been told before, or to those that are booked already. */
function settle(database: Database, userId: string, event: SentEvent, told: Told): Outcome {
  const known = findMutation(database, userId, event.sync_id)
  if (known) {
    if (known.request_hash === digestOf(event)) {
      if (known.state === 'COMPLETED') told.known.push(event)
      return known
    }
    told.refused.push(event)
    return { state: 'FAILED', code: 'KEY_MISMATCH', message: '操作标识已用于其他内容' }
  }
  const outcome = attempt(database, userId, event)
  // Nothing is wrong with the event itself: should they come back before it is sent again, it counts.
  if (outcome.code === BOOK_LEFT.code) return outcome
  keepMutation(database, userId, event, outcome)
  if (outcome.code) told.refused.push(event)
  return outcome
}

function attempt(database: Database, userId: string, event: SentEvent): Outcome {
  try {
    database.transaction(() => book(database, userId, event))
    return { state: 'COMPLETED' }
  } catch (error) {
    // A rule's word stands for good. Anything else says nothing about the event.
    if (!(error instanceof Failure)) throw error
    return { state: 'FAILED', code: error.code ?? 'INVALID', message: error.message }
  }
}

function book(database: Database, userId: string, event: SentEvent) {
  if (!isAddressedEvent(event)) throw new Rejection('INVALID', '操作内容无效')
  if (isTooLarge(event)) throw new Rejection('INVALID', '操作内容过大')
  const membership = findMembership(database, userId, event.payload.book_id)
  if (!membership && hasLeft(database, userId, event.payload.book_id)) {
    throw new Rejection(BOOK_LEFT.code, BOOK_LEFT.message)
  }
  const right = rightTo(event.action, event.entity_type)
  if (!membership || !capabilitiesOf(membership)[right]) throw new Rejection('FORBIDDEN', MISSING[right])
  // What an event leaves may bear its id, as a counted balance does.
  if (isOthersMutation(database, membership, event.sync_id)) {
    throw new Rejection('KEY_MISMATCH', '操作标识已用于其他内容')
  }
  const journal = openJournal(database, membership, event.sync_id)
  BOOKINGS[event.entity_type]({ event, book: membership, journal, database })
}
