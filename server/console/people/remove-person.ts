import { listBooks, listMemberships } from '../../books/books'
import { tellOthers } from '../../books/members'
import type { Database } from '../../database/database'
import { closeLogins } from '../../people/logins'
import { NOBODYS_PASSWORD } from '../../people/passwords'
import { referencesTo } from './remains'
import { ARCHIVED, DELETED, NAME_OF_THE_DELETED, type User } from '../../people/users'
import { Refusal } from '../../requests/refusal'
import { withdrawAll } from '../../skins/versions'

/** Nobody signs in any more, and everything stays. */
export function archivePerson(database: Database, { id }: User) {
  database.run('UPDATE users SET status = ? WHERE id = ?', ARCHIVED, id)
  closeLogins(database, id)
}

/**
 * Leaves nothing of somebody but an empty row and what they recorded in the books of others. From here on nobody sees their
 * own books, and their name is free. `clearRemains` deletes what they hold.
 */
export function deletePerson(database: Database, { id, phone }: User) {
  assertAlone(database, id)
  for (const book of listMemberships(database, id)) tellOthers(database, book, id)
  database.run(
    `UPDATE members SET left_at = coalesce(left_at, ?), member_alias = NULL, avatar_emoji = NULL
     WHERE user_id = ?`,
    new Date().toISOString(),
    id,
  )
  database.run('UPDATE awaited_people SET name = NULL, emoji = NULL WHERE user_id = ?', id)
  withdrawAll(database, id)
  database.run('DELETE FROM invitations WHERE invited_by = ?', id)
  database.run(`UPDATE encrypted_devices SET name = '' WHERE user_id = ?`, id)
  // The next owner of the number must not read them.
  database.run(`DELETE FROM notices WHERE target_type = 'USER' AND target_user_phone = ?`, phone)
  for (const { table, column } of referencesTo(database, 'users', 'SET NULL')) {
    database.run(`UPDATE ${table} SET ${column} = NULL WHERE ${column} = ?`, id)
  }
  database.run(
    `UPDATE users SET phone = id, password = ?, nickname = ?, avatar_url = NULL, invite_code = id, status = ?
     WHERE id = ?`,
    NOBODYS_PASSWORD,
    NAME_OF_THE_DELETED,
    DELETED,
    id,
  )
}

/** A book that others write in is theirs, too. */
function assertAlone(database: Database, id: string) {
  const shared = listBooks(database).find(({ user_id, member_count }) => user_id === id && member_count > 1)
  if (!shared) return
  throw new Refusal(
    409,
    `「${shared.name}」里还有 ${shared.member_count - 1} 位成员。请先移除他们，或取消深度清理，只归档这个账号。`,
  )
}
