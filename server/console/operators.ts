import { Failure } from '@/base/failure'
import { FIRST_BOOK } from '../books/new-book'
import type { Database } from '../database/database'
import { closeLogins } from '../people/logins'
import { hashNewPassword, openAccount, readNewName } from '../sign-in/new-account'
import { findUserByName, isOperator } from '../people/users'
import { renewLink } from './passes'

/**
 * Makes an operator, or lets one in again, and gives the token of their new link. With a new password all that may have come
 * into other hands is dead: their logins and the second factor. Without one they stay.
 */
export async function saveOperator(database: Database, typedName: string, password: string): Promise<string> {
  const name = readNewName(typedName)
  const known = findUserByName(database, name)
  if (known && !isOperator(known)) throw new Failure('这是一位家人的账号。请给管理员另起一个名字')
  if (!known && !password) throw new Failure('新的管理员需要一个密码')

  const hash = password && (await hashNewPassword(password))
  return database.transaction(() => {
    if (!known) {
      const { id } = openAccount(database, { phone: name, password: hash, role: 'admin' }, FIRST_BOOK)
      return renewLink(database, id)
    }
    if (hash) {
      database.run('UPDATE users SET password = ? WHERE id = ?', hash, known.id)
      closeLogins(database, known.id)
      database.run('DELETE FROM second_factors WHERE user_id = ?', known.id)
    }
    return renewLink(database, known.id)
  })
}
