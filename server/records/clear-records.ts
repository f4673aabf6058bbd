import { isTransferLeg } from '@/ledger/transfer-legs'
import { openJournal, type BookOf } from '../journal/journal'
import type { Database } from '../database/database'
import { forgetAnswers } from '../requests/once'
import { inPortions } from './portions'

/** Deletes the records that a book holds when it begins, for good; opening balances are none. */
export async function clearRecords(database: Database, book: BookOf) {
  const journal = openJournal(database, book)
  const records = recordsAt(database, book, journal.latestSeq())
  await inPortions({ database, book, right: 'clear' }, records, ({ id }) => {
    const row = journal.findLive('transaction', id)
    // Someone has deleted it since, or it went with its other leg.
    if (!row || row.is_initial) return
    const legs = isTransferLeg(row) ? journal.listBatch(row.batch_id!) : [row]
    for (const leg of legs) {
      journal.erase(leg)
      database.run('DELETE FROM settlements WHERE book_id = ? AND transaction_id = ?', book.id, leg.id)
    }
  })
  forgetAnswers(database, book.id)
  database.eraseDeleted()
}

/** Those that the book held at `seq`, read piece by piece, whatever happens to them while one goes through them. */
function* recordsAt(database: Database, book: BookOf, seq: number): Iterable<{ id: string }> {
  let after = 0
  for (;;) {
    const records = database.all<{ id: string; seq: number }>(
      `SELECT entity_id AS id, seq FROM changes
       WHERE book_id = @book AND entity_type = 'transaction' AND action <> 'DELETE' AND seq > @after AND seq <= @seq
         AND (replaced_by IS NULL OR replaced_by > @seq)
       ORDER BY seq LIMIT 100`,
      { book: book.id, after, seq },
    )
    if (!records.length) return
    yield* records
    after = records.at(-1)!.seq
  }
}
