import type { UserPreferences } from '@/protocol/preferences'
import type { Database } from '../database/database'

/** What a person has chosen for a book; the page knows what holds where nothing was chosen. */
export function readPreferences(database: Database, userId: string, bookId: string): UserPreferences {
  const rows = database.all<{ name: string; value: string }>(
    'SELECT name, value FROM preferences WHERE user_id = ? AND book_id = ? ORDER BY name',
    userId,
    bookId,
  )
  return Object.fromEntries(rows.map(({ name, value }) => [name, JSON.parse(value)]))
}

export function changePreferences(
  database: Database,
  userId: string,
  bookId: string,
  patch: UserPreferences,
): UserPreferences {
  database.transaction(() => {
    for (const [name, value] of Object.entries(patch)) {
      const keep = 'INSERT OR REPLACE INTO preferences VALUES (?, ?, ?, ?)'
      database.run(keep, userId, bookId, name, JSON.stringify(value))
    }
  })
  return readPreferences(database, userId, bookId)
}
