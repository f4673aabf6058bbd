import type { TransactionRow } from '@/ledger/types'
import { normalizedTransactionFingerprint } from '../../changes/fingerprints'

/**
 * The server's copy of a record as a device has it that knows it in `row`. The server writes the origin of a record and,
 * from notes and tag, its text for searches. A device learns of them from the feed, unless its next change waits already.
 */
export const asDeviceHasIt = (stored: TransactionRow, row: TransactionRow): TransactionRow => ({
  ...stored,
  ...(stored.source_type === 'SYNC' && isByHand(row) && originOf(row)),
  raw_notes: row.raw_notes,
  notes: stored.notes || row.notes ? stored.notes : row.notes,
})

const isByHand = ({ source_type }: TransactionRow) => !source_type || source_type === 'MANUAL'

const originOf = ({ source_type, source_ref }: TransactionRow) => ({ source_type, source_ref })

/** Whether the record stands on the server just as the device left it. */
export const isAsLeft = (stored: TransactionRow, row: TransactionRow) =>
  isSameState(asDeviceHasIt(stored, row), row)

/** The same for all legs of a transfer. */
export const areAsLeft = (stored: TransactionRow[], rows: TransactionRow[]) =>
  stored.length === rows.length &&
  stored.every((leg) => rows.some((row) => row.id === leg.id && isAsLeft(leg, row)))

export const isSameState = (a: TransactionRow, b: TransactionRow) =>
  normalizedTransactionFingerprint(a) === normalizedTransactionFingerprint(b)
