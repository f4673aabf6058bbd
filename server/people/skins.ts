import { builtinSkins, findBuiltinSkin, type SkinTheme } from '@/ledger/skins/catalogue'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'

/** How somebody came to a skin, and what the operators read about it. */
interface Obtained {
  type: 'REGISTRATION' | 'POINTS' | 'ADMIN_GRANT'
  reason: string
}

/** The skins that somebody has beside the classic ones. */
export const skinsOf = (database: Database, userId: string) =>
  new Set(
    database
      .all<{ skin: string }>('SELECT skin FROM owned_skins WHERE user_id = ?', userId)
      .map(({ skin }) => skin),
  )

export const giveSkin = (database: Database, userId: string, skin: string, { type, reason }: Obtained) =>
  database.run(
    'INSERT INTO owned_skins (user_id, skin, obtain_type, reason, created_at) VALUES (?, ?, ?, ?, ?)',
    userId,
    skin,
    type,
    reason,
    new Date().toISOString(),
  )

/** Those with a companion come with the account. */
export function giveFirstSkins(database: Database, userId: string) {
  for (const { id } of builtinSkins.filter((skin) => skin.isExclusive)) {
    giveSkin(database, userId, id, { type: 'REGISTRATION', reason: '随账号赠送' })
  }
}

export function requireSkin(id: string): SkinTheme {
  const skin = findBuiltinSkin(id)
  if (!skin) throw new Refusal(404, '没有找到这款装扮')
  return skin
}
