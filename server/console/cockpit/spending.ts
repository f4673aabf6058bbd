import type { SlicedWork } from '@/base/slices'
import { percentOf, sumExact } from '@/ledger/exact-amounts'
import type { CockpitDetails } from '@/protocol/console/cockpit'
import { listAccounts } from '../../accounting/accounts'
import { shownAmount } from '../../accounting/amounts'
import { COUNTABLE, sumMonths } from '../../accounting/record-sums'
import type { KnownBook } from '../../books/books'
import type { Database } from '../../database/database'
import { openJournal } from '../../journal/journal'
import type { Days } from '../../journal/months'
import { addUpEach, sumFlows } from './flows'

const CATEGORIES_TOLD = 6

type Spending = Pick<CockpitDetails, 'category_breakdown' | 'channel_breakdown'>

/** What money was spent on, and from which accounts. Categories of one name are one, in whatever book. */
export function* readSpending(
  database: Database,
  books: KnownBook[],
  days: Days,
  currency: string,
): SlicedWork<Spending> {
  const onCategories = []
  const fromAccounts = []
  for (const book of books) {
    const sums = yield* sumFlows(database, [book], { days, by: ['category_id', 'account_id'] })
    const spent = sums.filter(({ type }) => type === 'EXPENSE')
    if (!spent.length) continue

    const journal = openJournal(database, book)
    for (const [id, { expense, expenses }] of addUpEach(spent, ({ category_id }) => category_id ?? '')) {
      // One that was deleted keeps the name that it had.
      const name = journal.find('category', id)?.row.name ?? '未分类'
      onCategories.push({ name, type: 'EXPENSE' as const, amount_minor: expense, count: expenses })
    }

    const records = yield* sumMonths(database, { book: book.id, by: COUNTABLE })
    const accounts = new Map(listAccounts(database, book, records).map((account) => [account.id, account]))
    for (const [id, { expense, expenses }] of addUpEach(spent, ({ account_id }) => account_id ?? '')) {
      const account = accounts.get(id) ?? journal.find('account', id)?.row
      fromAccounts.push({
        expense,
        row: {
          channel_key: `${book.id}:${id}`,
          book_id: book.id,
          account_id: id,
          name: account?.name ?? '未关联账户',
          icon: account?.type ?? '',
          book_name: book.name,
          owner_masked: book.owner_name,
          count: expenses,
          balance: accounts.get(id)?.current_balance,
        },
      })
    }
  }

  const total = sumExact(fromAccounts.map(({ expense }) => expense))
  const share = (expense: bigint) => ({
    amount: shownAmount(expense, currency),
    percentage: percentOf(expense, total),
  })
  const categories = [...addUpEach(onCategories, ({ name }) => name)].map(([name, flow]) => ({
    name,
    ...flow,
  }))
  return {
    category_breakdown: largestFirst(categories)
      .slice(0, CATEGORIES_TOLD)
      .map(({ name, expense, expenses }) => ({ name, count: expenses, ...share(expense) })),
    channel_breakdown: largestFirst(fromAccounts).map(({ expense, row }) => ({ ...row, ...share(expense) })),
  }
}

const largestFirst = <Spent extends { expense: bigint }>(all: Spent[]) =>
  all.sort((a, b) => Number(b.expense - a.expense))
