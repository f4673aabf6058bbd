import { builtinSkins, DEFAULT_SKIN } from '@/ledger/skins/catalogue'
import { skinRow } from '@/ledger/skins/skin-row'
import type {
  AdminSkinRecord,
  HoldersQuestion,
  SkinGrant,
  SkinOwnershipRow,
  SkinUsageDetail,
} from '@/protocol/console/skins'
import type { Database } from '../database/database'
import { giveSkin, requireSkin, skinsOf } from '../people/skins'
import { findPerson, findUserByName, readName } from '../people/users'
import { readWorn, skinsOff, takeOff } from '../people/worn-skins'
import { guardPhone } from '../requests/masks'
import { pageOf } from '../requests/pages'
import { Refusal } from '../requests/refusal'
import { publicSkins } from './versions'

/** The built-in skins and the public works of people, also those that are switched off. */
export function listLibrary(database: Database): AdminSkinRecord[] {
  const off = skinsOff(database)
  const worn = readWorn(database)
  const owned = database.all<{ user_id: string; skin: string }>('SELECT user_id, skin FROM owned_skins')
  const count = (rows: typeof owned, id: string) =>
    new Set(rows.filter(({ skin }) => skin === id).map(({ user_id }) => user_id)).size
  const skins = [...builtinSkins.map((skin) => skinRow(skin)), ...publicSkins(database, '')]
  return skins.map((skin) => {
    const { is_owned: _, ...shown } = skin
    return {
      ...shown,
      is_enabled: off.has(skin.id) ? 0 : 1,
      total_wearers: count(worn, skin.id),
      total_granted: count([...worn, ...owned], skin.id),
    }
  })
}

export function findInLibrary(database: Database, id: string): AdminSkinRecord {
  const skin = listLibrary(database).find((one) => one.id === id)
  if (!skin) throw new Refusal(404, '没有找到这款装扮')
  return skin
}

/** Nobody wears or chooses a skin that is off. */
export function switchSkin(database: Database, { id }: AdminSkinRecord, isOn: boolean) {
  if (isOn) return database.run('DELETE FROM skins_off WHERE skin = ?', id)
  if (id === DEFAULT_SKIN) throw new Refusal(409, '这是所有人的默认装扮，不能下架')
  database.run('INSERT OR IGNORE INTO skins_off VALUES (?)', id)
  takeOff(database, id)
}

/** A page of those who have a skin, and of those who wear one that is free for all. */
export function listHolders(
  database: Database,
  skin: AdminSkinRecord,
  question: HoldersQuestion,
  isUnlocked: boolean,
): SkinUsageDetail {
  const wearers = readWorn(database).filter((worn) => worn.skin === skin.id)
  const holders = database.all<SkinOwnershipRow>(
    `SELECT owned_skins.id AS ownership_id, people.id AS user_id, coalesce(nickname, '') AS nickname,
       phone AS username, coalesce(obtain_type, 'FREE') AS obtain_type, coalesce(reason, '') AS grant_reason,
       people.id IN (SELECT value FROM json_each(@wearers)) AS is_wearing
     FROM people LEFT JOIN owned_skins ON user_id = people.id AND skin = @skin
     WHERE ownership_id IS NOT NULL OR is_wearing
     ORDER BY is_wearing DESC, people.created_at, people.id`,
    { skin: skin.id, wearers: JSON.stringify(wearers.map(({ user_id }) => user_id)) },
  )
  const { total, page, total_pages, start, page_size } = pageOf(holders.length, question)
  return {
    code: 200,
    is_masked: !isUnlocked,
    skin: { total_wearers: wearers.length, active_holders: total, total_holders: total },
    holders: holders.slice(start, start + page_size).map((holder) => ({
      ...holder,
      username: guardPhone(holder.username, isUnlocked),
      is_wearing: Boolean(holder.is_wearing),
    })),
    page,
    total_pages,
  }
}

/** Gives a skin to somebody who has not got it yet. Tells whom. */
export function grantSkin(database: Database, skin: AdminSkinRecord, { user_identifier, reason }: SkinGrant) {
  const typed = user_identifier.trim()
  const person = findUserByName(database, readName(typed)) ?? findPerson(database, typed)
  if (!person) throw new Refusal(404, '没有找到这位用户，请核对 UID、手机号或用户名')
  if (!skin.is_exclusive && !skin.points_price) throw new Refusal(409, '这款装扮人人可用，不用授权')
  if (!skinsOf(database, person.id).has(skin.id)) {
    giveSkin(database, person.id, skin.id, { type: 'ADMIN_GRANT', reason: reason.trim() })
  }
  return person
}

/** Takes a skin back from somebody. What they paid for it is not returned. */
export function revokeSkin(database: Database, ownership: string) {
  const held = database.get<{ skin: string; user_id: string; phone: string }>(
    'SELECT skin, user_id, phone FROM owned_skins JOIN people ON people.id = user_id WHERE owned_skins.id = ?',
    ownership,
  )
  if (!held) throw new Refusal(404, '这份授权已经不在了')
  database.run('DELETE FROM owned_skins WHERE id = ?', ownership)
  takeOff(database, held.skin, held.user_id)
  return { name: requireSkin(held.skin).name, phone: held.phone }
}
