import { randomUUID } from 'node:crypto'
import type { TransactionRow } from '@/ledger/types'
import type { Membership } from '../requests/membership'
import { openJournal } from '../journal/journal'
import type { Database } from '../database/database'
import { rewardRecord } from '../people/record-gifts'
import { bringBackAccount, checkRecord, withRawNotes } from '../sync/record-rules'

/** An expense or an income that nobody has booked yet. */
export type Draft = Omit<TransactionRow, 'id' | 'book_id' | 'version' | 'created_at'>

/** Books new records like those of a device: all of them, or none when one is refused. Gives their ids. */
export function bookRecords(database: Database, book: Membership, drafts: Draft[]): string[] {
  const journal = openJournal(database, book)
  const created_at = new Date().toISOString()
  return database.transaction(() =>
    drafts.map((draft) => {
      const identity = { id: randomUUID(), book_id: book.id, version: 1, created_at }
      const row = withRawNotes(checkRecord({ ...draft, ...identity }, book.currency))
      bringBackAccount(journal, row.account_id)
      journal.write('transaction', 'CREATE', row)
      rewardRecord(database, book.user_id)
      return row.id
    }),
  )
}
