import { rawNotes } from '@/ledger/tags'
import type { TransactionRow } from '@/ledger/types'
import { normalizedTransactionFingerprint } from '../../changes/fingerprints'

/**
 * The server's copy of a record as a device has it that knows it in `row`. The server writes the origin of a record and the
 * text for searches by itself, and a device learns of them only later: from the feed, unless the next change waits already.
 */
export function asDeviceHasIt<Row extends TransactionRow>(stored: Row, row: TransactionRow): Row {
  return {
    ...stored,
    ...(stored.source_type === 'SYNC' && !row.source_type && { source_type: null, source_ref: null }),
    ...(stored.raw_notes === rawNotes(stored) && { raw_notes: row.raw_notes }),
    ...(!stored.notes && !row.notes && { notes: row.notes }),
  }
}

/** Whether the record stands on the server just as the device left it. */
export const isAsLeft = (stored: TransactionRow, row: TransactionRow) =>
  isSameState(asDeviceHasIt(stored, row), row)

/** The same for all legs of a transfer. */
export const areAsLeft = (stored: TransactionRow[], rows: TransactionRow[]) =>
  stored.length === rows.length &&
  stored.every((leg) => rows.some((row) => row.id === leg.id && isAsLeft(leg, row)))

export const isSameState = (a: TransactionRow, b: TransactionRow) =>
  normalizedTransactionFingerprint(a) === normalizedTransactionFingerprint(b)
