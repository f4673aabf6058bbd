import { inBatches, type SlicedWork } from '@/base/slices'
import { sumExact } from '@/ledger/exact-amounts'
import { formatMinorTotal } from '@/ledger/money'
import { matchBillAccount } from '@/ledger/matching/match-account'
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
import { findKnown, tellAccountsApart, type PlacedBill } from './match-records'
import { readBills, type Bill } from './read-bills'

/**
 * Books the bills of a CSV file that the book does not have yet, or else exactly those whose lines are `chosen`, whatever
 * they are like. Whoever repeats it finishes what was cut off, and books no line twice.
 */
export async function importBills(
  database: Database,
  book: Membership,
  text: string,
  isChosen?: (line: number) => boolean,
): Promise<ImportResult> {
  const journal = openJournal(database, book)
  const file = await inTurns(readBills(text, book.currency))
  const findAccount = accountFinder(journal.listLive('account'))
  const lines = file.bills
    .filter(({ line }) => !isChosen || isChosen(line))
    .map((bill) => ({
      ...bill,
      account_id: findAccount(bill.account)?.id ?? null,
      app_id: findAccount(bill.app)?.id,
    }))
  const bills = lines.filter(({ isOwn }) => !isOwn)
  const { fresh, alike } = isChosen
    ? { fresh: bills, alike: [] }
    : await inTurns(findNewBills(journal, lines))

  const categories = journal.listLive('category')
  const moved = new Set<AccountRow>()
  let inserted = 0
  await inPortions({ database, book, right: 'add' }, fresh, (bill) => {
    // Somebody may have sent the same file twice at once.
    if (journal.findImported(bill.source_ref)) return
    const account = findAccount(bill.account)
    bookRecords(database, book, [draftOf(bill, categories, account)])
    inserted += 1
    if (account) moved.add(account)
  })

  const total = (type: Bill['type']) => {
    const amounts = bills.map((bill) => (bill.type === type ? BigInt(bill.amount_minor) : 0n))
    return formatMinorTotal(sumExact(amounts), book.currency)
  }
  const { leftOut, foreign } = isChosen ? { leftOut: 0, foreign: 0 } : file
  return {
    message: [
      inserted ? `导入完成，新增 ${inserted} 笔账单` : '没有新的账单',
      alike.length && `${alike.length} 笔账本里已有同一天、同样金额的账，没有再记`,
      leftOut && `另有 ${leftOut} 行不是收入或支出，没有导入`,
      foreign && `另有 ${foreign} 行不是账本的币种，没有导入`,
    ]
      .filter(Boolean)
      .join('；'),
    total_parsed: bills.length,
    inserted_count: inserted,
    skipped_count: bills.length - inserted,
    total_income: total('INCOME'),
    total_expense: total('EXPENSE'),
    alike_lines: alike.map(({ line }) => line),
    moved_accounts: [...moved].map(({ id, name }) => ({ id, name })),
  }
}

function accountFinder(accounts: AccountRow[]) {
  const found = new Map<string, AccountRow | undefined>()
  return (hint: string) => {
    if (!found.has(hint)) found.set(hint, matchBillAccount(hint, accounts))
    return found.get(hint)
  }
}

/**
 * Each record of the book answers for one bill: first for the line that it came from, whatever became of it since, then for
 * one of its day that may be the same payment.
 */
function* findNewBills(
  journal: Journal,
  bills: PlacedBill[],
): SlicedWork<{ fresh: PlacedBill[]; alike: PlacedBill[] }> {
  const answered = new Set<string>()
  const days = new Map<string, PlacedBill[]>()
  yield* inBatches(bills, (bill) => {
    const record = journal.findImported(bill.source_ref)
    const ofDay = days.get(bill.trans_date)
    if (record) answered.add(record.id)
    else if (ofDay) ofDay.push(bill)
    else days.set(bill.trans_date, [bill])
  })

  const fresh: PlacedBill[] = []
  const alike: PlacedBill[] = []
  const records = new Map<string, TransactionRow[]>()
  for (const day of days.keys()) {
    records.set(
      day,
      journal.listDays(day, day).filter(({ id }) => !answered.has(id)),
    )
    yield
  }
  const areAccountsTold = tellAccountsApart([...records.values()].flat())
  for (const [day, ofDay] of days) {
    const known = yield* findKnown(ofDay, records.get(day)!, areAccountsTold)
    for (const bill of ofDay.filter(({ isOwn }) => !isOwn)) (known.has(bill) ? alike : fresh).push(bill)
  }
  return { fresh, alike }
}

function draftOf(bill: PlacedBill, categories: CategoryRow[], account?: AccountRow): Draft {
  const { type, amount, amount_minor, trans_date, trans_time, notes, account_id, source_ref } = bill
  const category = findBillCategory(bill, categories)
  return {
    type,
    amount,
    amount_minor,
    trans_date,
    trans_time,
    notes,
    account_id,
    source_ref,
    category_id: category?.id ?? null,
    category_name: category?.name,
    category_icon: category?.icon_key,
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
