import { inBatches, type SlicedWork } from '@/base/slices'
import { sumExact } from '@/ledger/exact-amounts'
import { formatMinorTotal } from '@/ledger/money'
import { matchAccountStrict } from '@/ledger/matching/match-account'
import { matchMerchantCategory } from '@/ledger/matching/match-category'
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
  const fresh = await inTurns(findNewBills(journal, bills))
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
    message: tellOutcome(inserted, leftOut),
    total_parsed: bills.length,
    inserted_count: inserted,
    skipped_count: bills.length - inserted,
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
 * one of its day that says the same.
 */
function* findNewBills(journal: Journal, bills: Bill[]): SlicedWork<Bill[]> {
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
  for (const [day, ofDay] of days) {
    const records = journal.listDays(day, day).filter(({ id }) => !answered.has(id))
    fresh.push(...withoutKnown(ofDay, records))
    yield
  }
  return fresh
}

function withoutKnown(bills: Bill[], records: TransactionRow[]): Bill[] {
  const known = new Map<string, number>()
  for (const record of records) known.set(wordsOf(record), (known.get(wordsOf(record)) ?? 0) + 1)
  return bills.filter((bill) => {
    const left = known.get(wordsOf(bill)) ?? 0
    known.set(wordsOf(bill), left - 1)
    return left <= 0
  })
}

const wordsOf = ({ type, amount_minor, notes }: Bill | TransactionRow) =>
  JSON.stringify([type, amount_minor, notes?.trim() ?? ''])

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
