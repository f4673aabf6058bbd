import type { Membership } from '../requests/membership'
import type { Book } from '@/ledger/types'
import { shownAmount } from '../accounting/amounts'
import { COUNTABLE, sumRecords } from '../accounting/record-sums'
import { turnoverOf } from '../accounting/rules'
import type { Database } from '../database/database'
import { listCreators } from './creators'
import { SHOWN_NAME } from './members'

/** Everybody begins with a book of this name. */
export const FIRST_BOOK = '我的账本'

/** To those who were invited into it, it is its owner's. */
const NAME = `iif(name <> '${FIRST_BOOK}' OR role = 'owner', name, coalesce((
    SELECT ${SHOWN_NAME} || '的账本' FROM members AS owner JOIN users ON users.id = user_id
    WHERE book_id = books.id AND owner.role = 'owner'), name))`

const MEMBERSHIPS = `
  SELECT id, user_id, ${NAME} AS name, currency, seq, role, can_add, can_edit, can_delete, can_export, is_default,
    (SELECT count(*) FROM members AS everyone WHERE everyone.book_id = id AND left_at IS NULL) AS member_count
  FROM members JOIN books ON id = book_id
  WHERE user_id = ? AND left_at IS NULL`

/** A book as seen by one of its members; nothing for anyone else. */
export function findMembership(database: Database, userId: string, bookId: string): Membership | undefined {
  return database.get(`${MEMBERSHIPS} AND book_id = ?`, userId, bookId)
}

/** What those who have left a book are told. Their devices know it by the code, and leave the book too. */
export const BOOK_LEFT = { code: 'BOOK_LEFT', message: '您已不在这个账本中' } as const

export function hasLeft(database: Database, userId: string, bookId: string): boolean {
  const query = 'SELECT 1 FROM members WHERE user_id = ? AND book_id = ? AND left_at IS NOT NULL'
  return Boolean(database.get(query, userId, bookId))
}

export function listMemberships(database: Database, userId: string): Membership[] {
  return database.all(`${MEMBERSHIPS} ORDER BY joined_at, id`, userId)
}

export function describeBook(database: Database, book: Membership): Book {
  const { id, name, currency, is_default, member_count } = book
  const records = sumRecords(database, { book: id, by: COUNTABLE })
  return {
    id,
    name,
    currency,
    is_default,
    member_count,
    is_shared: member_count > 1,
    transaction_count: records.reduce((total, { count }) => total + count, 0),
    total_expense: shownAmount(turnoverOf(records).expense, currency),
    creators: listCreators(database, id),
  }
}
