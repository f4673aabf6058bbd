import { Failure } from '@/base/failure'
import { FIRST_BOOK } from '../books/books'
import { createBook } from '../books/new-book'
import type { Database } from '../database/database'
import { hashPassword } from '../people/passwords'
import { addUser, findUserByName, isOperator, readName } from '../people/users'
import { renewLink } from './passes'

const SHORTEST_PASSWORD = 8

/**
 * Makes an operator, or lets one in again, and gives the token of their new link. With a new password all that may have come
 * into other hands is dead: their logins and the second factor. Without one they stay.
 */
export async function saveOperator(database: Database, typedName: string, password: string): Promise<string> {
  const name = readName(typedName)
  if (!/^[a-z0-9_.-]{3,32}$/.test(name)) {
    throw new Failure('名字要有 3 到 32 个字符：字母、数字、“_”、“-”或“.”')
  }
  const known = findUserByName(database, name)
  if (known && !isOperator(known)) throw new Failure('这是一位家人的账号。请给管理员另起一个名字')
  if (!known && !password) throw new Failure('新的管理员需要一个密码')
  if (password && password.length < SHORTEST_PASSWORD) {
    throw new Failure(`密码至少需要 ${SHORTEST_PASSWORD} 个字符`)
  }

  const hash = password && (await hashPassword(password))
  return database.transaction(() => {
    if (!known) {
      const { id } = addUser(database, { phone: name, password: hash, role: 'admin' })
      createBook(database, id, { name: FIRST_BOOK, currency: 'CNY', isDefault: true })
      return renewLink(database, id)
    }
    if (hash) {
      database.run('UPDATE users SET password = ? WHERE id = ?', hash, known.id)
      database.run('DELETE FROM logins WHERE user_id = ?', known.id)
      database.run('DELETE FROM second_factors WHERE user_id = ?', known.id)
    }
    return renewLink(database, known.id)
  })
}
