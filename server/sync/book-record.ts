import { isAutomatic } from '@/ledger/record-sources'
import { isTransferLeg } from '@/ledger/transfer-legs'
import type { TransactionPayload } from '@/ledger/types'
import type { AddressedEvent } from '@/protocol/events'
import type { Journal } from '../journal/journal'
import { rewardRecord } from '../people/record-gifts'
import { createTransfer, updateTransfer } from './book-transfer'
import { Rejection, type Booking } from './booking'
import { noteEarlyDeletion } from './early-deletions'
import { isId, touchedIds } from './pushed-event'
import {
  assertVersion,
  bringBackAccount,
  checkRecord,
  mergeRecord,
  rawNotes,
  recordFields,
  shortenNotes,
  withRawNotes,
} from './record-rules'

/** Books a new, changed or deleted record. */
export function bookRecord(booking: Booking) {
  const { action } = booking.event
  const payload = booking.event.payload as unknown as TransactionPayload
  if (!isId(payload.id)) throw new Rejection('INVALID', '流水编号无效')
  if (action === 'DELETE') return remove(booking, payload)
  if (action === 'UPDATE') return update(booking, payload)
  return payload.type === 'TRANSFER' ? createTransfer(booking, payload) : create(booking, payload)
}

function create({ event, book, journal, database }: Booking, payload: TransactionPayload) {
  const { source_type, source_ref } = payload
  const former = journal.find('transaction', payload.id)?.row
  if (former) {
    // It had been booked before, in a past that the server has lost, and another device has brought it back.
    if (former.source_ref === event.sync_id) return journal.repeat('transaction', payload.id)
    // All devices derive one id for a plan's record of one due day. It had been made already, and perhaps deleted.
    const isSame =
      former.is_cleared || (source_type === former.source_type && source_ref === former.source_ref)
    if (!isAutomatic(payload) || !source_ref || !isSame) throw new Rejection('EXISTS', '流水已存在，不能覆盖')
    return journal.repeat('transaction', payload.id)
  }

  const origin = isAutomatic(payload) ? {} : { source_type: 'SYNC', source_ref: event.sync_id }
  const row = withRawNotes(checkRecord({ ...recordFields(payload), ...origin, version: 1 }, book.currency))
  bringBackAccount(journal, row.account_id)
  journal.write('transaction', 'CREATE', row)
  rewardRecord(database, book.user_id)
}

function update(booking: Booking, payload: TransactionPayload) {
  const { book, journal } = booking
  const stored = journal.findLive('transaction', payload.id)
  if (!stored) throw new Rejection('NOT_FOUND', '流水在云端已删除或不存在')
  assertVersion(payload, stored)
  if (isTransferLeg(stored)) return updateTransfer(booking, payload, stored)

  const { source_type, source_ref, batch_id } = stored
  const patch = recordFields(payload)
  const merged = { ...mergeRecord(stored, patch), source_type, source_ref, batch_id }
  const row = shortenNotes(checkRecord(merged, book.currency), stored)
  if ((row.type === 'TRANSFER') !== (stored.type === 'TRANSFER')) {
    throw new Rejection('INVALID', '收支与转账不能互相更改')
  }
  if (patch.notes !== undefined) row.raw_notes = rawNotes(row)
  bringBackAccount(journal, row.account_id)
  journal.write('transaction', 'UPDATE', row)
}

function remove({ event, journal, database, book }: Booking, payload: TransactionPayload) {
  const former = journal.find('transaction', payload.id)
  if (!former) {
    for (const id of touchedIds(event)) noteEarlyDeletion(database, book.id, id)
    return
  }
  const { version: seen = former.row.version! } = payload
  // A higher version was seen in a past that the server has lost, and others may still bring it back.
  const isAhead = Number.isSafeInteger(seen) && seen > former.row.version!
  const isGone = former.action === 'DELETE'
  if (isGone && !isAhead) {
    for (const id of touchedIds(event)) journal.repeat('transaction', id)
    return
  }
  if (!isAhead && payload.version !== undefined) assertVersion(payload, former.row)
  for (const row of isGone ? deletedRows(event, journal) : journal.legsOf(former.row)) {
    const version = Math.max(row.version!, seen) + 1
    journal.write('transaction', 'DELETE', { ...row, version, is_deleted: 1 })
  }
}

const deletedRows = (event: AddressedEvent, journal: Journal) =>
  touchedIds(event).flatMap((id) => {
    const entry = journal.find('transaction', id)
    return entry?.action === 'DELETE' ? entry.row : []
  })
