import type { Journal } from '../books/journal'
import type { Database } from '../database/database'
import { inPortions } from './portions'

/** Deletes the records that a book holds when it begins, for good; opening balances are none. */
export function clearRecords(database: Database, journal: Journal) {
  const records = journal.listLive('transaction').filter(({ is_initial }) => !is_initial)
  return inPortions(database, records, ({ id }) => {
    const row = journal.findLive('transaction', id)
    if (!row) return
    journal.write('transaction', 'DELETE', {
      ...row,
      version: row.version! + 1,
      is_deleted: 1,
      is_cleared: 1,
    })
  })
}
