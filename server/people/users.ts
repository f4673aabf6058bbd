import { randomUUID } from 'node:crypto'
import type { StoredUser } from '@/protocol/people'
import type { Database } from '../database/database'
import { bookPoints } from './points'
import { randomCode } from './random-code'
import { giveFirstSkins } from './skins'

export interface User {
  id: string
  /** What they sign in with. It need not be a phone number. */
  phone: string
  password: string
  nickname: string | null
  avatar_url: string | null
  role: string
  invite_code: string
}

/** Operators look after the server. Their accounts are nobody's in the family. */
export const isOperator = ({ role }: Pick<User, 'role'>) => role === 'admin'

/** What a person may see of themselves. */
export function describeUser({ id, phone: name, nickname, avatar_url, role, invite_code }: User): StoredUser {
  const phone = /^\d{11}$/.test(name) ? name : undefined
  return { id, username: name, phone, nickname, avatar_url, role, invite_code }
}

/** What somebody signs in with, as it is stored: a phone number, or a name whose case does not count. */
export const readName = (typed: string) => typed.trim().toLowerCase()

export function findUserByName(database: Database, name: string): User | undefined {
  return database.get('SELECT * FROM users WHERE phone = ?', name)
}

export const countUsers = (database: Database) =>
  database.get<{ count: number }>('SELECT count(*) AS count FROM users')!.count

export function addUser(
  database: Database,
  person: { phone: string; password: string; role?: string; invitedBy?: string },
): User {
  const user: User = {
    id: randomUUID(),
    phone: person.phone,
    password: person.password,
    nickname: null,
    avatar_url: null,
    role: person.role ?? 'user',
    invite_code: freeInviteCode(database),
  }
  database.run(
    `INSERT INTO users (id, phone, password, role, invite_code, invited_by, created_at) VALUES (?, ?, ?, ?, ?, ?, ?)`,
    user.id,
    user.phone,
    user.password,
    user.role,
    user.invite_code,
    person.invitedBy ?? null,
    new Date().toISOString(),
  )
  bookPoints(database, user.id, { ai_points: 100_000, reason: '初始 AI 点数' })
  giveFirstSkins(database, user.id)
  return user
}

function freeInviteCode(database: Database): string {
  const code = randomCode(8)
  return database.get('SELECT 1 FROM users WHERE invite_code = ?', code) ? freeInviteCode(database) : code
}
