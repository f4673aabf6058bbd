import { openJournal, type BookOf } from '../journal/journal'
import type { Database } from '../database/database'
import { forgetAnswers } from '../requests/once'
import { inPortions, recordsOf } from './portions'

/**
 * Deletes the records that a book holds when it begins, for good, with what was read for new ones; opening balances are none.
 */
export async function clearRecords(database: Database, book: BookOf) {
  const journal = openJournal(database, book)
  const records = recordsOf(database, book)
  database.run('DELETE FROM ai_drafts WHERE book_id = ?', book.id)
  await inPortions({ database, book, right: 'clear' }, records, ({ id }) => {
    const row = journal.findLive('transaction', id)
    // Someone has deleted it since, or it went with its other leg.
    if (!row || row.is_initial) return
    for (const leg of journal.legsOf(row)) {
      journal.erase(leg)
      database.run('DELETE FROM settlements WHERE book_id = ? AND transaction_id = ?', book.id, leg.id)
    }
  })
  forgetAnswers(database, book.id)
  database.eraseDeleted()
}
