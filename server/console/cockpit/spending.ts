/*
 * Ranks spending in two ways, by category name across books and by account within each book. Each
 * book is read by itself, since its own journal turns ids into names. Amounts stay exact bigints,
 * kept beside the rows, until ranked has sorted them and taken each share of one common total;
 * only then do they become shown amounts.
 */
import type { SlicedWork } from '@/base/slices'
import { percentOf, sumExact } from '@/ledger/exact-amounts'
import type { CockpitDetails, PaymentChannelRow } from '@/protocol/console/cockpit'
import { listAccounts } from '../../accounting/accounts'
import { shownAmount } from '../../accounting/amounts'
import { COUNTABLE, sumMonths } from '../../accounting/record-sums'
import type { KnownBook } from '../../books/books'
import type { Database } from '../../database/database'
import { openJournal } from '../../journal/journal'
import type { Days } from '../../journal/months'
import { addUpEach, sumFlows, type FlowSum } from './flows'

const CATEGORIES_TOLD = 6

type Spent = FlowSum<'category_id' | 'account_id'>

/** What money was spent on, and from which accounts. Categories of one name are one, in whatever book. */
export function* readSpending(
  database: Database,
  books: KnownBook[],
  days: Days,
  currency: string,
): SlicedWork<Pick<CockpitDetails, 'category_breakdown' | 'channel_breakdown'>> {
  const named: (FlowSum & { name: string })[] = []
  const channels: Channel[] = []
  for (const book of books) {
    const sums = yield* sumFlows(database, [book], { days, by: ['category_id', 'account_id'] })
    const spent = sums.filter(({ type }) => type === 'EXPENSE')
    // A book without spending adds no row, and this spares listChannels from reading its whole
    // history.
    if (!spent.length) continue
    named.push(...nameCategories(database, book, spent))
    channels.push(...(yield* listChannels(database, book, spent)))
  }

  // Added up a second time, now by name: two books with 餐饮 of 1300.10 and 99.90 give one row of
  // 1400.
  const categories = [...addUpEach(named, ({ name }) => name)].map(([name, { expense, expenses }]) => ({
    expense,
    row: { name, count: expenses },
  }))
  // Every spent sum falls into exactly one channel, so this is the total of the categories too. It
  // covers more than the six that are told, whose percentages may thus stay below 100 together.
  const total = sumExact(channels.map(({ expense }) => expense))
  const ranked = <Row>(parts: { expense: bigint; row: Row }[]) =>
    parts
      .sort((a, b) => Number(b.expense - a.expense))
      .map(({ expense, row }) => ({
        ...row,
        amount: shownAmount(expense, currency),
        percentage: percentOf(expense, total),
      }))
  return {
    category_breakdown: ranked(categories).slice(0, CATEGORIES_TOLD),
    channel_breakdown: ranked(channels),
  }
}

/** One that was deleted keeps the name that it had. */
function nameCategories(database: Database, book: KnownBook, spent: Spent[]) {
  const journal = openJournal(database, book)
  // Sums without a category share one part, which shows as 未分类 if the journal finds no name for
  // it.
  const categories = addUpEach(spent, ({ category_id }) => category_id ?? '')
  return [...categories].map(([id, { expense, expenses }]) => ({
    name: journal.find('category', id)?.row.name ?? '未分类',
    type: 'EXPENSE' as const,
    amount_minor: expense,
    count: expenses,
  }))
}

interface Channel {
  expense: bigint
  row: Omit<PaymentChannelRow, 'amount' | 'percentage'>
}

function* listChannels(database: Database, book: KnownBook, spent: Spent[]): SlicedWork<Channel[]> {
  const journal = openJournal(database, book)
  // No days are given here: the balance rests on records of all times, while expense and count
  // cover the asked range only.
  const records = yield* sumMonths(database, { book: book.id, by: COUNTABLE })
  const accounts = new Map(listAccounts(database, book, records).map((account) => [account.id, account]))
  const channels = addUpEach(spent, ({ account_id }) => account_id ?? '')
  return [...channels].map(([id, { expense, expenses }]) => {
    const account = journal.find('account', id)?.row
    return {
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
    }
  })
}
