import { defaultBook, listMemberships } from '../../books/books'
import { addMember, tellOthers } from '../../books/members'
import { EVERYDAY_BOOK } from '../../books/new-book'
import type { Database } from '../../database/database'
import { closeLogins } from '../../people/logins'
import {
  addUser,
  BANNED,
  findPerson,
  findUserByName,
  isOperator,
  requirePerson,
  type NewUser,
  type User,
} from '../../people/users'
import { openAccount } from '../../sign-in/new-account'
import { Refusal } from '../../requests/refusal'

// What operators do with the accounts of others. Call it within a transaction.

/** Operators are made and ended on the server itself: nobody locks the others out from here. */
export function requireOrdinary(database: Database, id: string): User {
  const person = requirePerson(database, id)
  if (isOperator(person)) throw new Refusal(409, '不能在这里封禁或删除管理员')
  return person
}

/** Somebody with a book of their own. */
export function addAccount(database: Database, person: NewUser) {
  assertFree(database, person.phone)
  openAccount(database, person, EVERYDAY_BOOK)
}

/**
 * A login that writes into the book of a main account, which it gives back. It bears no share of what is spent there: it is
 * no one more in the family.
 */
export function addSubAccount(database: Database, mainAccount: string, person: NewUser): User {
  const main = findPerson(database, mainAccount)
  const book = main && defaultBook(listMemberships(database, main.id))
  if (!book || isOperator(main) || main.main_account) throw new Refusal(422, '请选择子账号所属的主账号')
  assertFree(database, person.phone)
  const { id } = addUser(database, { ...person, mainAccount })
  const member = { book_id: book.id, user_id: id, role: 'editor', is_default: 1 } as const
  addMember(database, { ...member, is_settlement_participant: 0 })
  tellOthers(database, book, id)
  return main
}

function assertFree(database: Database, name: string) {
  if (findUserByName(database, name)) throw new Refusal(409, '这个账号已经存在，请在用户列表中核对')
}

/** Whoever is banned is signed out everywhere, and neither they nor their programs come in again. */
export function setStatus(database: Database, { id }: User, status: number) {
  database.run('UPDATE users SET status = ? WHERE id = ?', status, id)
  if (status === BANNED) closeLogins(database, id)
}

export function setPassword(database: Database, { id }: User, hash: string) {
  database.run('UPDATE users SET password = ? WHERE id = ?', hash, id)
  closeLogins(database, id)
}
