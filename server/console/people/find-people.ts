import type { SlicedWork } from '@/base/slices'
import { sumExact } from '@/ledger/exact-amounts'
import type { AdminUserRow, PeoplePage, PeopleQuestion } from '@/protocol/console/people'
import { shownAmount } from '../../accounting/amounts'
import { countRecords, countSecondLegs, sumMonths } from '../../accounting/record-sums'
import { turnoverOf } from '../../accounting/rules'
import { defaultBook, listMemberships } from '../../books/books'
import type { Database } from '../../database/database'
import { pointsOf } from '../../people/points'
import { DELETED, isOperator, NORMAL, type User } from '../../people/users'
import { findsPhone, guardFigure, guardPhone } from '../../requests/masks'
import { pageOf } from '../../requests/pages'

const USUAL_PAGE_SIZE = 10

/** What is spent in other currencies is not added up: the list has room for one. */
const SHOWN_CURRENCY = 'CNY'

/** A page of those who have an account here, the oldest accounts first. */
export function* findPeople(
  database: Database,
  question: PeopleQuestion,
  isUnlocked: boolean,
): SlicedWork<PeoplePage> {
  const found = database
    .all<User>('SELECT * FROM users WHERE status <> ? ORDER BY created_at, rowid', DELETED)
    .filter((user) => isWanted(user, question, isUnlocked))
  const { start, ...page } = pageOf(found.length, { page_size: USUAL_PAGE_SIZE, ...question })

  const items: AdminUserRow[] = []
  for (const user of found.slice(start, start + page.page_size)) {
    items.push(yield* describePerson(database, user, isUnlocked))
  }
  return { is_masked: !isUnlocked, ...page, items }
}

function isWanted(user: User, { keyword = '', role, status }: PeopleQuestion, isUnlocked: boolean) {
  const isRole = !role || role === (isOperator(user) ? 'admin' : user.main_account ? 'sub' : 'main')
  // The list calls the archived banned, too.
  const isStatus = !status || (status === '0' ? user.status !== NORMAL : user.status === Number(status))
  return isRole && isStatus && isCalled(user, keyword.trim().toLowerCase(), isUnlocked)
}

/** Takes a name in small letters. */
export const isCalled = ({ phone, nickname }: User, name: string, isUnlocked: boolean) =>
  !name || nickname?.toLowerCase().includes(name) || findsPhone(phone, name, isUnlocked)

export function* describePerson(
  database: Database,
  { id, phone, nickname, role, status, main_account }: User,
  isUnlocked: boolean,
): SlicedWork<AdminUserRow> {
  const books = listMemberships(database, id)
  const owned = books.filter((book) => book.role === 'owner')
  const spent: bigint[] = []
  let tx_count = 0
  // A login without a book of its own is told by what it has recorded in that of others.
  for (const book of main_account ? books : owned) {
    const all = yield* sumMonths(database, { book: book.id, by: ['type', 'is_initial', 'creator_id'] })
    const sums = main_account ? all.filter(({ creator_id }) => creator_id === id) : all
    tx_count += countRecords(sums) - countSecondLegs(database, book.id, main_account ? id : undefined)
    if (book.currency === SHOWN_CURRENCY) spent.push(turnoverOf(sums).expense)
  }
  return {
    id,
    username: guardPhone(phone, isUnlocked),
    nickname: nickname ?? '',
    role,
    is_sub: main_account !== null,
    status,
    book_count: owned.length,
    tx_count,
    total_spent: guardFigure(shownAmount(sumExact(spent), SHOWN_CURRENCY), isUnlocked),
    ai_points: pointsOf(database, id, 'ai_points'),
    points: pointsOf(database, id, 'points'),
    book_id: defaultBook(books)?.id,
  }
}
