import type { NewBook } from '@/protocol/books'
import type { HeldLedger } from '@/protocol/people'
import { createBook } from '../books/new-book'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { hashPassword } from '../people/passwords'
import { addUser, readName, type NewUser, type User } from '../people/users'

const SHORTEST_PASSWORD = 8

/** What somebody will sign in with: a phone number or another name. */
export function readNewName(typed: string): string {
  const name = readName(typed)
  if (/^[a-z0-9_.-]{3,32}$/.test(name)) return name
  throw new Refusal(422, '名字要有 3 到 32 个字符：字母、数字、“_”、“-”或“.”')
}

export async function hashNewPassword(password: string): Promise<string> {
  if (password !== password.trim()) throw new Refusal(422, '登录密码的首尾不能有空格')
  if (password.length < SHORTEST_PASSWORD) {
    throw new Refusal(422, `密码至少需要 ${SHORTEST_PASSWORD} 个字符`)
  }
  return hashPassword(password)
}

type BookToOpen = NewBook & { id?: string }

/** Makes an account with a book of its own, or with those that somebody `held` when the server lost them. */
export function openAccount(database: Database, person: NewUser, book: string, held?: HeldLedger): User {
  const user = addUser(database, { ...person, id: held?.user_id })
  const books: BookToOpen[] = held?.books.length ? held.books : [{ name: book }]
  for (const [index, { id, name, currency = 'CNY' }] of books.entries()) {
    createBook(database, user.id, { id, name, currency, isDefault: index === 0 })
  }
  return user
}
