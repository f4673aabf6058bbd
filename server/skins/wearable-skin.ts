import { isClassic } from '@/ledger/skins/skin-row'
import type { Database } from '../database/database'
import { requireSkin, skinsOf } from '../people/skins'
import { Refusal } from '../requests/refusal'
import { assertVisible } from './versions'
import { assertOn } from './worn'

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
