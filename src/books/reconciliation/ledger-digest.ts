import { createSha256 } from '@/base/sha256-stream'
import { finishInSlices, sortInBatches, type SlicedWork } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { compareIds } from './candidates'

const PIECE = 256

/** Tells whether a ledger is still the one that a statement was compared with. */
export const digestLedger = (ledger: TransactionRow[]) => finishInSlices(ledgerDigest(ledger))

/** The SHA-256 of the records as a JSON list in the order of their ids. */
function* ledgerDigest(ledger: TransactionRow[]): SlicedWork<string> {
  const digest = createSha256()
  const encoder = new TextEncoder()
  const write = (text: string) => digest.add(encoder.encode(text))

  const rows = yield* sortInBatches(ledger, (a, b) => compareIds(a.id, b.id))
  write('[')
  for (let start = 0; start < rows.length; start += PIECE) {
    const members = JSON.stringify(rows.slice(start, start + PIECE).map(digested)).slice(1, -1)
    write(start ? `,${members}` : members)
    yield
  }
  write(']')
  return digest.finish()
}

/** In the order in which they are written. An amount is a text or a number, as the server or this device wrote it last. */
const digested = (row: TransactionRow) => ({
  id: row.id,
  book_id: row.book_id,
  amount: Number(row.amount),
  amount_minor: row.amount_minor,
  trans_date: row.trans_date,
  type: row.type,
  currency: row.currency,
  notes: row.notes,
  account_id: row.account_id,
  is_deleted: row.is_deleted,
  version: row.version,
})
