import { setImmediate } from 'node:timers/promises'
import type { Journal } from '../books/journal'
import type { Database } from '../database/database'

const PORTION_MS = 40

/**
 * Deletes the records that a book holds when it begins; opening balances are none. The server hears others in between, and
 * whoever repeats it finishes what was cut off.
 */
export async function clearRecords(database: Database, journal: Journal) {
  const waiting = journal.listLive('transaction').filter(({ is_initial }) => !is_initial)
  while (waiting.length) {
    const begun = performance.now()
    database.transaction(() => {
      while (waiting.length && performance.now() - begun < PORTION_MS) {
        const { id } = waiting.pop()!
        const row = journal.findLive('transaction', id)
        if (row) journal.write('transaction', 'DELETE', { ...row, version: row.version! + 1, is_deleted: 1 })
      }
    })
    await setImmediate()
  }
}
