import { isClassic } from '@/ledger/skins/skin-row'
import type { SkinWorkState } from '@/protocol/skins'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { requireSkin, skinsOf } from './skins'
import { isOperator, type User } from './users'
import { assertOn } from './worn-skins'

/** Not public yet, or not again. */
const UNPUBLISHED: (SkinWorkState | undefined)[] = ['private', 'pending', 'rejected']

/** The id of the skin that somebody chooses, if it is theirs to wear. */
export function wearableSkin(database: Database, userId: string, choice: string): string {
  if (choice.startsWith('usr_')) {
    assertVisible(database, userId, choice)
    assertOn(database, choice)
    return choice
  }
  const skin = requireSkin(choice)
  assertOn(database, skin.id)
  if (isClassic(skin) || skinsOf(database, userId).has(skin.id)) return skin.id
  throw new Refusal(403, `您还没有「${skin.name}」这款装扮`)
}

/**
 * Whether somebody may look at a skin that was made by one of them, and wear it: everybody if it is public, its author and
 * the operators also before. What was withdrawn or taken down is there for nobody.
 */
export function assertVisible(database: Database, userId: string, id: string) {
  const version = database.get<{ state: SkinWorkState; author: string } & Pick<User, 'role'>>(
    `SELECT state, user_id AS author, role FROM skin_versions JOIN users ON users.id = ?
     WHERE skin_versions.id = ?`,
    userId,
    id,
  )
  const isInsider = version && (version.author === userId || isOperator(version))
  if (version?.state === 'approved' || (isInsider && UNPUBLISHED.includes(version.state))) return
  throw new Refusal(404, '没有找到这款装扮，作者可能已撤回，或已被下架')
}
