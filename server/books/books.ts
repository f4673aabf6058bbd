import type { Membership } from '../requests/membership'
import type { Book } from '@/ledger/types'
import { shownAmount } from '../accounting/amounts'
import { COUNTABLE, countRecords, countSecondLegs, sumRecords } from '../accounting/record-sums'
import { turnoverOf } from '../accounting/rules'
import type { Database } from '../database/database'
import { listCreators } from './creators'
import { SHOWN_NAME } from './members'
import { EVERYDAY_BOOK, FIRST_BOOK } from './new-book'
import { proveOwnership } from './ownership'
import { capabilitiesOf } from './rights'

/** To everybody else it is its owner's. */
const NAME_TO_OTHERS = `iif(name NOT IN ('${FIRST_BOOK}', '${EVERYDAY_BOOK}'), name, coalesce((
    SELECT ${SHOWN_NAME} || '的账本' FROM members AS owner JOIN users ON users.id = user_id
    WHERE book_id = books.id AND owner.role = 'owner'), name))`

const COUNT_MEMBERS = `(SELECT count(*) FROM members AS everyone WHERE everyone.book_id = books.id AND left_at IS NULL)`

const MEMBERSHIPS = `
  SELECT id, user_id, iif(role = 'owner', name, ${NAME_TO_OTHERS}) AS name, currency, seq, role, can_add, can_edit,
    can_delete, can_export, is_default, ${COUNT_MEMBERS} AS member_count
  FROM members JOIN books ON id = book_id
  WHERE user_id = ? AND left_at IS NULL`

/** A book as seen by one of its members; nothing for anyone else. */
export function findMembership(database: Database, userId: string, bookId: string): Membership | undefined {
  return database.get(`${MEMBERSHIPS} AND book_id = ?`, userId, bookId)
}

/** What those who have left a book are told. Their devices know it by the code, and leave the book too. */
export const BOOK_LEFT = { code: 'BOOK_LEFT', message: '您已不在这个账本中' } as const

export function hasLeft(database: Database, userId: string, bookId: string): boolean {
  const query = `
    SELECT 1 FROM members WHERE user_id = @userId AND book_id = @bookId AND left_at IS NOT NULL
    UNION ALL SELECT 1 FROM former_members WHERE user_id = @userId AND book_id = @bookId`
  return Boolean(database.get(query, { userId, bookId }))
}

export function listMemberships(database: Database, userId: string): Membership[] {
  return database.all(`${MEMBERSHIPS} ORDER BY joined_at, id`, userId)
}

/** The book that somebody began with, among all that they are in. */
export const defaultBook = (books: Membership[]): Membership | undefined =>
  books.find(({ is_default }) => is_default) ?? books[0]

/** A book as it is called by those who are not in it, and whose it is. */
export interface KnownBook extends Pick<Membership, 'id' | 'user_id' | 'name' | 'currency' | 'member_count'> {
  /** What the owner signs in with. */
  owner_username: string
  owner_nickname: string | null
  owner_role: string
  /** As the members see the owner. */
  owner_name: string
}

/** All books of the server, the oldest first. */
export function listBooks(database: Database): KnownBook[] {
  return database.all(
    `SELECT books.id, user_id, ${NAME_TO_OTHERS} AS name, currency, ${COUNT_MEMBERS} AS member_count,
       phone AS owner_username, nickname AS owner_nickname, people.role AS owner_role, ${SHOWN_NAME} AS owner_name
     FROM books JOIN members ON book_id = books.id AND members.role = 'owner' JOIN people ON people.id = user_id
     ORDER BY books.created_at, books.rowid`,
  )
}

/** As its member `phone` sees it. */
export function describeBook(database: Database, book: Membership, phone: string): Book {
  const { id, name, currency, is_default, member_count, role } = book
  const records = sumRecords(database, { book: id, by: COUNTABLE })
  return {
    id,
    name,
    currency,
    is_default,
    member_count,
    is_shared: member_count > 1,
    role,
    rights: capabilitiesOf(book),
    transaction_count: countRecords(records) - countSecondLegs(database, id),
    total_expense: shownAmount(turnoverOf(records).expense, currency),
    creators: listCreators(database, id),
    ...(role === 'owner' && { proof: proveOwnership(database, phone, book.user_id, id) }),
  }
}
