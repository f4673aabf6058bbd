import { sumExact } from '@/ledger/exact-amounts'
import { formatMinorTotal } from '@/ledger/money'
import { matchAccountStrict } from '@/ledger/matching/match-account'
import { findCategory } from '@/ledger/matching/find-category'
import { catchAllCategory } from '@/ledger/matching/pick-category'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'
import type { ImportResult } from '@/protocol/bill-import'
import type { Membership } from '../books/books'
import { openJournal } from '../books/journal'
import type { Database } from '../database/database'
import { bookRecords, type Draft } from '../records/book-records'
import { readBills, type Bill } from './read-bills'

/** Books the bills of a CSV file that the book does not have yet. */
export function importBills(database: Database, book: Membership, text: string): ImportResult {
  const { bills, leftOut } = readBills(text, book.currency)
  const journal = openJournal(database, book)
  const { fresh, doubtful } = findNewBills(bills, journal.listLive('transaction'))
  const categories = journal.listLive('category')
  const accounts = journal.listLive('account')
  const drafts = fresh.map((bill) => draftOf(bill, categories, accounts))
  bookRecords(database, book, drafts)

  const total = (type: Bill['type']) => {
    const amounts = bills.map((bill) => (bill.type === type ? BigInt(bill.amount_minor) : 0n))
    return formatMinorTotal(sumExact(amounts), book.currency)
  }
  return {
    message: tellOutcome(fresh.length, doubtful, leftOut),
    total_parsed: bills.length,
    inserted_count: fresh.length,
    skipped_count: bills.length - fresh.length,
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
 * one that says the same. Where only day and amount are equal, somebody may have typed in other words what the bank tells.
 */
function findNewBills(bills: Bill[], records: TransactionRow[]) {
  const unknown = pairOff(bills, records, ({ source_ref }) => source_ref ?? '')
  const fresh = pairOff(unknown.bills, unknown.records, (row) => `${moneyOf(row)} ${row.notes?.trim() ?? ''}`)
  const sure = pairOff(fresh.bills, fresh.records, moneyOf)
  return { fresh: fresh.bills, doubtful: fresh.bills.length - sure.bills.length }
}

const moneyOf = ({ type, trans_date, amount_minor }: Bill | TransactionRow) =>
  [type, trans_date, amount_minor].join(' ')

/** Takes away each bill that has a record with the same key, together with that record. */
function pairOff(bills: Bill[], records: TransactionRow[], keyOf: (row: Bill | TransactionRow) => string) {
  const waiting = new Map<string, TransactionRow[]>()
  for (const record of records) {
    const alike = waiting.get(keyOf(record))
    if (alike) alike.push(record)
    else waiting.set(keyOf(record), [record])
  }
  return {
    bills: bills.filter((bill) => !waiting.get(keyOf(bill))?.pop()),
    records: [...waiting.values()].flat(),
  }
}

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
