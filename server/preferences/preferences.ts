import { isSkinChosen } from '@/ledger/skins/catalogue'
import type { UserPreferences } from '@/protocol/preferences'
import type { Database } from '../database/database'
import { wearableSkin } from '../people/wearable-skin'
import { Refusal } from '../requests/refusal'

/** What a person chooses for themselves, whatever book is open. Anything else is chosen for a book. */
const OF_THE_PERSON: (keyof UserPreferences)[] = [
  'skin_theme',
  'equipped_badge_slots',
  'equipped_badge_revision',
]

/** The name by which a person says that income goes to no account. */
const NO_ACCOUNT = '不关联账户'

/** What a person has chosen; the page knows what holds where nothing was chosen. */
export function readPreferences(database: Database, userId: string, bookId: string): UserPreferences {
  const rows = database.all<{ name: string; value: string }>(
    `SELECT name, value FROM preferences WHERE user_id = @userId AND book_id = @bookId
     UNION ALL SELECT name, value FROM user_preferences WHERE user_id = @userId
     ORDER BY name`,
    { userId, bookId },
  )
  const chosen: UserPreferences = Object.fromEntries(rows.map(({ name, value }) => [name, JSON.parse(value)]))
  return { ...chosen, enable_account_selection: chosen.enable_account_selection ?? true }
}

export function changePreferences(
  database: Database,
  userId: string,
  bookId: string,
  patch: UserPreferences,
): UserPreferences {
  const { expected_badge_revision, equipped_badge_revision: _, ...chosen } = patch
  if (chosen.default_income_account_name === NO_ACCOUNT) chosen.default_income_account_id ||= null
  if (isSkinChosen(chosen.skin_theme)) chosen.skin_theme = wearableSkin(database, userId, chosen.skin_theme)
  database.transaction(() => {
    const revision = chosen.equipped_badge_slots === undefined ? {} : nextRevision()
    for (const [name, value] of Object.entries({ ...chosen, ...revision })) {
      if (OF_THE_PERSON.some((own) => own === name)) {
        keepForPerson(database, userId, name, value)
      } else {
        const keep = 'INSERT OR REPLACE INTO preferences VALUES (?, ?, ?, ?)'
        database.run(keep, userId, bookId, name, JSON.stringify(value))
      }
    }
  })
  return readPreferences(database, userId, bookId)

  /** Whoever follows another revision has not seen what is worn now. */
  function nextRevision() {
    const { equipped_badge_revision: revision = 0 } = readPreferences(database, userId, bookId)
    if (expected_badge_revision !== revision) throw new Refusal(409, '佩戴的徽章已在另一设备上调整')
    return { equipped_badge_revision: revision + 1 }
  }
}

export const chooseSkin = (database: Database, userId: string, choice: string) =>
  keepForPerson(database, userId, 'skin_theme', wearableSkin(database, userId, choice))

function keepForPerson(database: Database, userId: string, name: string, value: unknown) {
  const keep = 'INSERT OR REPLACE INTO user_preferences VALUES (?, ?, ?)'
  database.run(keep, userId, name, JSON.stringify(value))
}
