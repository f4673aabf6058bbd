import type { UserPreferences } from '@/protocol/preferences'
import type { BuiltinSkin } from '@/protocol/skins'
import type { Database } from '../database/database'

/** What a person chooses for themselves, whatever book is open. Anything else is chosen for a book. */
const OF_THE_PERSON: (keyof UserPreferences)[] = ['skin_theme']

/** What a person has chosen; the page knows what holds where nothing was chosen. */
export function readPreferences(database: Database, userId: string, bookId: string): UserPreferences {
  const rows = database.all<{ name: string; value: string }>(
    `SELECT name, value FROM preferences WHERE user_id = @userId AND book_id = @bookId
     UNION ALL SELECT name, value FROM user_preferences WHERE user_id = @userId
     ORDER BY name`,
    { userId, bookId },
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
      if (OF_THE_PERSON.some((own) => own === name)) {
        keepForPerson(database, userId, name, value)
      } else {
        const keep = 'INSERT OR REPLACE INTO preferences VALUES (?, ?, ?, ?)'
        database.run(keep, userId, bookId, name, JSON.stringify(value))
      }
    }
  })
  return readPreferences(database, userId, bookId)
}

export const chooseSkin = (database: Database, userId: string, skin: BuiltinSkin) =>
  keepForPerson(database, userId, 'skin_theme', skin)

function keepForPerson(database: Database, userId: string, name: string, value: unknown) {
  const keep = 'INSERT OR REPLACE INTO user_preferences VALUES (?, ?, ?)'
  database.run(keep, userId, name, JSON.stringify(value))
}
