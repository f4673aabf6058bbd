import { sumExact } from '@/ledger/exact-amounts'
import { formatMinorTotal } from '@/ledger/money'
import { matchAccountStrict } from '@/ledger/matching/match-account'
import { matchMerchantCategory } from '@/ledger/matching/match-category'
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
  const fresh = findNewBills(bills, journal.listLive('transaction'))
  const categories = journal.listLive('category')
  const accounts = journal.listLive('account')
  const drafts = fresh.map((bill) => draftOf(bill, categories, accounts))
  bookRecords(database, book, drafts)

  const total = (type: Bill['type']) => {
    const amounts = bills.map((bill) => (bill.type === type ? BigInt(bill.amount_minor) : 0n))
    return formatMinorTotal(sumExact(amounts), book.currency)
  }
  return {
    message: tellOutcome(fresh.length, leftOut),
    total_parsed: bills.length,
    inserted_count: fresh.length,
    skipped_count: bills.length - fresh.length,
    total_income: total('INCOME'),
    total_expense: total('EXPENSE'),
  }
}

function tellOutcome(booked: number, leftOut: number): string {
  const outcome = booked ? `导入完成，新增 ${booked} 笔账单` : '没有新的账单'
  return leftOut ? `${outcome}；另有 ${leftOut} 行不是收入或支出，没有导入` : outcome
}

/**
 * Each record of the book answers for one bill: first for the line that it came from, whatever became of it since, then for
 * one that says the same.
 */
function findNewBills(bills: Bill[], records: TransactionRow[]): Bill[] {
  const known = pairOff(bills, records, ({ source_ref }) => source_ref ?? '')
  return pairOff(known.bills, known.records, ({ type, trans_date, amount_minor, notes }) =>
    JSON.stringify([type, trans_date, amount_minor, notes?.trim() ?? '']),
  ).bills
}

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

/** The category that a bill names, else that of its merchant. */
export function findBillCategory(
  { type, category, notes }: Pick<Bill, 'type' | 'category' | 'notes'>,
  categories: CategoryRow[],
): CategoryRow | undefined {
  const ofType = categories.filter((row) => row.type === type)
  const named = (wanted: string) => ofType.find(({ name }) => name === wanted)
  const other = type === 'INCOME' ? '其他收入' : '其他支出'
  return named(category) ?? matchMerchantCategory(notes, ofType) ?? named(other) ?? named('其他')
}
