import type {
  AccessTokensPage,
  AccessTokensQuestion,
  OpenApiTokenAuditRow,
} from '@/protocol/console/access-tokens'
import type { Database } from '../database/database'
import { NORMAL } from '../people/users'
import { findsPhone, guardPhone } from '../requests/masks'
import { pageOf } from '../requests/pages'
import { Refusal } from '../requests/refusal'

const USUAL_PAGE_SIZE = 15

/** All access tokens, the newest first. */
export function listTokens(
  database: Database,
  { search = '', status, ...asked }: AccessTokensQuestion,
  isUnlocked: boolean,
): AccessTokensPage {
  const tokens = database.all<StoredToken>(
    `${TOKENS} ORDER BY access_tokens.created_at DESC, access_tokens.id`,
  )
  const found = tokens.filter(
    (token) => (!status || token.status === Number(status)) && isFound(token, search.trim(), isUnlocked),
  )
  const { start, page_size, ...shown } = pageOf(found.length, { page_size: USUAL_PAGE_SIZE, ...asked })
  return {
    is_masked: !isUnlocked,
    items: found.slice(start, start + page_size).map((token) => ({
      ...token,
      username: guardPhone(token.username, isUnlocked),
      can_restore: Boolean(token.can_restore),
    })),
    ...shown,
    stats: { issued: tokens.length, valid: tokens.filter((token) => token.status === 1).length },
  }
}

type StoredToken = Omit<OpenApiTokenAuditRow, 'can_restore'> & { can_restore: number }

const TOKENS = `SELECT access_tokens.id, phone AS username, coalesce(nickname, '') AS nickname, name, token_prefix,
    access_tokens.status AND NOT is_banned AND people.status = ${NORMAL} AS status,
    access_tokens.status AND is_banned AND people.status = ${NORMAL} AS can_restore,
    access_tokens.created_at, last_used_at, use_count
  FROM access_tokens JOIN people ON people.id = user_id`

function isFound({ username, nickname, token_prefix }: StoredToken, text: string, isUnlocked: boolean) {
  const name = text.toLowerCase()
  return (
    !text ||
    nickname.toLowerCase().includes(name) ||
    findsPhone(username, name, isUnlocked) ||
    token_prefix.toLowerCase().includes(name)
  )
}

export function requireToken(database: Database, id: string): StoredToken {
  const token = database.get<StoredToken>(`${TOKENS} WHERE access_tokens.id = ?`, id)
  if (!token) throw new Refusal(404, '这个令牌已不存在，请刷新后再试')
  return token
}

export const banToken = (database: Database, { id }: StoredToken) =>
  database.run('UPDATE access_tokens SET is_banned = 1 WHERE id = ?', id)

/** What its owner has taken back or replaced, perhaps with a lost phone, stays dead. */
export function restoreToken(database: Database, { id, status, can_restore }: StoredToken) {
  if (!status && !can_restore)
    throw new Refusal(409, '这个令牌已由主人吊销或更换，或主人的账号已被封禁，不能恢复')
  database.run('UPDATE access_tokens SET is_banned = 0 WHERE id = ?', id)
}

export const deleteToken = (database: Database, { id }: StoredToken) =>
  database.run('DELETE FROM access_tokens WHERE id = ?', id)
