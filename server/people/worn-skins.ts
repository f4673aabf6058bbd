import { DEFAULT_SKIN, findBuiltinSkin, isSkinChosen } from '@/ledger/skins/catalogue'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'

/** Who wears which skin. Whoever has chosen none wears the default one. */
export const readWorn = (database: Database) =>
  database
    .all<{ user_id: string; choice: string | null }>(
      `SELECT id AS user_id, value ->> '$' AS choice
       FROM people LEFT JOIN user_preferences ON user_id = id AND name = 'skin_theme'`,
    )
    .map(({ user_id, choice }) => ({ user_id, skin: wornBy(choice) }))

function wornBy(choice: string | null): string {
  if (!isSkinChosen(choice)) return DEFAULT_SKIN
  return choice.startsWith('usr_') ? choice : (findBuiltinSkin(choice)?.id ?? DEFAULT_SKIN)
}

/** Whoever wears a skin that is gone gets the default one, or only the one person who has lost it. */
export function takeOff(database: Database, skin: string, userId?: string) {
  for (const worn of readWorn(database)) {
    if (worn.skin !== skin || (userId && worn.user_id !== userId)) continue
    const change = `UPDATE user_preferences SET value = ? WHERE name = 'skin_theme' AND user_id = ?`
    database.run(change, JSON.stringify(DEFAULT_SKIN), worn.user_id)
  }
}

/** Those that the operators have switched off. */
export const skinsOff = (database: Database) =>
  new Set(database.all<{ skin: string }>('SELECT skin FROM skins_off').map(({ skin }) => skin))

export function assertOn(database: Database, skin: string) {
  if (skinsOff(database).has(skin)) throw new Refusal(403, '这款装扮已经下架')
}
