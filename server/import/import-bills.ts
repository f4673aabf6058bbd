import { inBatches, type SlicedWork } from '@/base/slices'
import { sumExact } from '@/ledger/exact-amounts'
import { formatMinorTotal } from '@/ledger/money'
import { matchAccountStrict } from '@/ledger/matching/match-account'
import { findCategory } from '@/ledger/matching/find-category'
import { catchAllCategory } from '@/ledger/matching/pick-category'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'
import type { ImportResult } from '@/protocol/bill-import'
import type { Membership } from '../requests/membership'
import { openJournal, type Journal } from '../journal/journal'
import type { Database } from '../database/database'
import { bookRecords, type Draft } from '../records/book-records'
import { inPortions } from '../records/portions'
import { inTurns } from '../requests/in-turns'
import { readBills, type Bill } from './read-bills'

/** Books the bills of a CSV file that the book does not have yet. Whoever repeats it finishes what was cut off. */
export async function importBills(database: Database, book: Membership, text: string): Promise<ImportResult> {
  const { bills, leftOut } = await inTurns(readBills(text, book.currency))
  const journal = openJournal(database, book)
  const { fresh, doubtful } = await inTurns(findNewBills(journal, bills))
  const categories = journal.listLive('category')
  const accounts = journal.listLive('account')
  let inserted = 0
  await inPortions({ database, book, right: 'add' }, fresh, (bill) => {
    // Somebody may have sent the same file twice at once.
    if (journal.findImported(bill.source_ref)) return
    bookRecords(database, book, [draftOf(bill, categories, accounts)])
    inserted += 1
  })

  const total = (type: Bill['type']) => {
    const amounts = bills.map((bill) => (bill.type === type ? BigInt(bill.amount_minor) : 0n))
    return formatMinorTotal(sumExact(amounts), book.currency)
  }
  return {
    message: tellOutcome(inserted, doubtful, leftOut),
    total_parsed: bills.length,
    inserted_count: inserted,
    skipped_count: bills.length - inserted,
    total_income: total('INCOME'),
    total_expense: total('EXPENSE'),
  }
}

function tellOutcome(booked: number, doubtful: number, leftOut: number): string {
  return [
    booked ? `导入完成，新增 ${booked} 笔账单` : '没有新的账单',
    doubtful && `其中 ${doubtful} 笔与原有的账同一天、同样金额，请核对是否重复`,
    leftOut && `另有 ${leftOut} 行不是收入或支出，没有导入`,
  ]
    .filter(Boolean)
    .join('；')
}

/**
 * Each record of the book answers for one bill: first for the line that it came from, whatever became of it since, then for
 * one of its day that says the same. Where only the amount is equal, somebody may have typed in other words what a bank tells.
 */
function* findNewBills(journal: Journal, bills: Bill[]): SlicedWork<{ fresh: Bill[]; doubtful: number }> {
  const answered = new Set<string>()
  const days = new Map<string, Bill[]>()
  yield* inBatches(bills, (bill) => {
    const record = journal.findImported(bill.source_ref)
    const ofDay = days.get(bill.trans_date)
    if (record) answered.add(record.id)
    else if (ofDay) ofDay.push(bill)
    else days.set(bill.trans_date, [bill])
  })

  const fresh: Bill[] = []
  let doubtful = 0
  for (const [day, ofDay] of days) {
    const records = journal.listDays(day, day).filter(({ id }) => !answered.has(id))
    const unknown = withoutKnown(ofDay, records, wordsOf)
    doubtful += unknown.length - withoutKnown(ofDay, records, moneyOf).length
    fresh.push(...unknown)
    yield
  }
  return { fresh, doubtful }
}

function withoutKnown(
  bills: Bill[],
  records: TransactionRow[],
  keyOf: (row: Bill | TransactionRow) => string,
) {
  const known = new Map<string, number>()
  for (const record of records) known.set(keyOf(record), (known.get(keyOf(record)) ?? 0) + 1)
  return bills.filter((bill) => {
    const left = known.get(keyOf(bill)) ?? 0
    known.set(keyOf(bill), left - 1)
    return left <= 0
  })
}

const moneyOf = ({ type, amount_minor }: Bill | TransactionRow) => `${type} ${amount_minor}`
const wordsOf = (row: Bill | TransactionRow) => `${moneyOf(row)} ${row.notes?.trim() ?? ''}`

function draftOf(bill: Bill, categories: CategoryRow[], accounts: AccountRow[]): Draft {
  const { category: _, account: hint, ...entry } = bill
  const category = findBillCategory(bill, categories)
  const account = accounts.find(({ name }) => name === hint) ?? matchAccountStrict(hint, accounts)
  return {
    ...entry,
    category_id: category?.id ?? null,
    category_name: category?.name,
    category_icon: category?.icon_key,
    account_id: account?.id ?? null,
    account_name: account?.name,
    source_type: 'CSV_IMPORT',
  }
}

/** The category that a bill names, else the one that its words lead to. */
export function findBillCategory(
  { type, category, notes }: Pick<Bill, 'type' | 'category' | 'notes'>,
  categories: CategoryRow[],
): CategoryRow | undefined {
  return (
    categories.find((row) => row.type === type && row.name === category) ??
    findCategory(notes, type, categories) ??
    findCategory(category, type, categories) ??
    catchAllCategory(type, categories)
  )
}
