import { matcher } from '@/ledger/search/find-matches'
import { createEntry, type EntryNames, type SearchEntry } from '@/ledger/search/search-index'
import { readSearchQuery, type LocalSearchFilters } from '@/ledger/search/search-query'
import type { CategoryRow, TransactionRow } from '@/ledger/types'
import type { Membership } from '../requests/membership'
import { openJournal, type Journal } from '../journal/journal'
import { monthsOf } from '../journal/months'
import type { Database } from '../database/database'
import { pause } from '../requests/in-turns'
import type { Period } from './period'

type Matcher = ReturnType<typeof matcher>

/** Which records are meant, by the rules of the search. */
export type Selection = Pick<LocalSearchFilters, 'category_id' | 'account_id' | 'tag' | 'keyword'>

export interface Sum {
  name: string
  amount: bigint
  count: number
}

/** All that was spent in a period, or earned, exactly. */
export interface Side {
  amount: bigint
  count: number
  categories: Sum[]
  accounts: Sum[]
  days: Map<string, bigint>
  /** The largest first. */
  largest: TransactionRow[]
}

export type Summary = Record<CategoryRow['type'], Side>

const TURN_MS = 8
const MOST_LARGEST = 5

/** Adds up what the charts count: expenses and incomes, no moves between accounts and no opening balances. */
export async function sumUp(
  database: Database,
  book: Membership,
  period: Period,
  selections: Selection[] = [],
): Promise<Summary> {
  const [summary] = await sumUpEach(database, book, period, [selections])
  return summary!
}

/**
 * Adds up the same for several questions, and reads the records once for all of them. Of the selections in a question each
 * record counts once; one without any is about all records. A long period is read month by month, so that others are heard
 * in between.
 */
export async function sumUpEach(
  database: Database,
  book: Membership,
  period: Period,
  questions: Selection[][],
): Promise<Summary[]> {
  const journal = openJournal(database, book)
  const names = readNames(journal)
  const wanted = questions.map((selections) => selections.map((one) => matcher(readSearchQuery(one))))
  for (let attempt = 1; ; attempt += 1) {
    const seq = journal.latestSeq()
    const tallies = wanted.map((matchers) => openTally(matchers, names))
    let begun = performance.now()
    for (const { first, last } of monthsOf(database, book.id, period)) {
      for (const row of journal.listDays(first, last)) {
        if (row.type !== 'TRANSFER' && !row.is_initial) {
          const entry = createEntry(row, names)
          for (const tally of tallies) tally.add(entry)
        }
        if (performance.now() - begun < TURN_MS) continue
        await pause()
        begun = performance.now()
      }
    }
    // A record that moved to another month meanwhile may have been counted twice, or not at all.
    if (journal.latestSeq() === seq || attempt === 3) return tallies.map((tally) => tally.summary())
  }
}

const named = (rows: { id: string; name: string }[]) => new Map(rows.map(({ id, name }) => [id, name]))

function readNames(journal: Journal): EntryNames {
  return { categories: named(journal.listLive('category')), accounts: named(journal.listLive('account')) }
}

function openTally(wanted: Matcher[], names: EntryNames) {
  const sides = { EXPENSE: openSide(), INCOME: openSide() }

  function add(entry: SearchEntry) {
    if (wanted.length && !wanted.some((isWanted) => isWanted(entry))) return
    const { row } = entry
    const side = sides[row.type as CategoryRow['type']]
    const amount = BigInt(row.amount_minor!)
    const { category_id, account_id, trans_date } = row
    side.amount += amount
    side.count += 1
    side.days.set(trans_date, (side.days.get(trans_date) ?? 0n) + amount)
    addTo(side.categories, category_id, amount, names.categories, row.category_name || '未分类')
    addTo(side.accounts, account_id, amount, names.accounts, row.account_name || '未关联账户')
    keepLargest(side.largest, row)
  }

  const close = (side: ReturnType<typeof openSide>): Side => ({
    ...side,
    categories: ranked(side.categories),
    accounts: ranked(side.accounts),
  })
  return { add, summary: (): Summary => ({ EXPENSE: close(sides.EXPENSE), INCOME: close(sides.INCOME) }) }
}

const ranked = (sums: Map<string, Sum>) => [...sums.values()].sort((a, b) => (a.amount < b.amount ? 1 : -1))

const openSide = () => ({
  amount: 0n,
  count: 0,
  categories: new Map<string, Sum>(),
  accounts: new Map<string, Sum>(),
  days: new Map<string, bigint>(),
  largest: [] as TransactionRow[],
})

function addTo(
  sums: Map<string, Sum>,
  id: string | null | undefined,
  amount: bigint,
  names: ReadonlyMap<string, string>,
  otherwise: string,
) {
  const sum = sums.get(id ?? '')
  if (sum) {
    sum.amount += amount
    sum.count += 1
  } else {
    sums.set(id ?? '', { name: names.get(id ?? '') ?? otherwise, amount, count: 1 })
  }
}

function keepLargest(largest: TransactionRow[], row: TransactionRow) {
  const place = largest.findIndex(({ amount_minor }) => amount_minor! < row.amount_minor!)
  if (place >= 0) largest.splice(place, 0, row)
  else if (largest.length < MOST_LARGEST) largest.push(row)
  if (largest.length > MOST_LARGEST) largest.pop()
}
