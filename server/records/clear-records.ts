import { openJournal, type BookOf } from '../books/journal'
import type { Database } from '../database/database'
import { inPortions, recordsByDay } from './portions'

/** Deletes the records that a book holds when it begins, for good; opening balances are none. */
export function clearRecords(database: Database, book: BookOf) {
  const journal = openJournal(database, book)
  const begin = journal.latestSeq()
  return inPortions(database, recordsByDay(database, book), ({ id }) => {
    const { action, seq, row } = journal.find('transaction', id)!
    // Someone has deleted it since it was read, or recorded it meanwhile.
    if (action === 'DELETE' || (action === 'CREATE' && seq > begin)) return
    journal.write('transaction', 'DELETE', {
      ...row,
      version: row.version! + 1,
      is_deleted: 1,
      is_cleared: 1,
    })
  })
}
