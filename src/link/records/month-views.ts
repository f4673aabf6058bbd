import { formatLocalMonth } from '@/ledger/calendar'
import { monthName } from '@/ledger/date-names'
import { showDay, sumByDay } from '@/ledger/day-groups'
import { tenThousandthsToNumber, type MonthSummary } from '@/ledger/money'
import { transferRoutes } from '@/ledger/transfer-legs'
import { finishInSlices, finishNow } from '@/base/slices'
import type { MonthView, TransactionRow } from '@/ledger/types'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, type SessionIdentity } from '@/storage/identity'
import { cacheServerRows } from '@/storage/intake'
import { ensureRepositoryReady, isRepositoryHydrated } from '@/storage/session'
import { copyRow, isBookDownloaded, readRecordsOf } from '@/storage/views'
import { assertSameBook } from '../books/same-book'
import { openLedger } from '../books/writable-book'
import { getAuthToken, hasStoredUser } from '../login/credentials'
import { getCachedAccounts, getCachedCategories } from '../metadata/entry-metadata'
import { monthTotals, type MonthTotal } from './month-totals'
import { ask } from '../requests/ask'
import { requestKey, shareInFlight } from '../requests/share-in-flight'

export interface MonthSummaryRow extends MonthSummary {
  /** `YYYY-MM` */
  year_month: string
  /** 5月 */
  month_str: string
}

/** The records of a month (`YYYY-MM`) or a year (`YYYY`) by day, from what the device holds, all or without one. */
export function buildMonthBill(period = formatLocalMonth(), withoutId?: string): MonthView {
  const records = readRecordsOf(period)
  const shown = withoutId ? records.filter(({ id }) => id !== withoutId) : records
  const days = sumByDay(shown, namingAsToday(records))
  const income = days.reduce((sum, day) => sum + day.income, 0n)
  const expense = days.reduce((sum, day) => sum + day.expense, 0n)
  return {
    year_month: period,
    total_income: tenThousandthsToNumber(income),
    total_expense: tenThousandthsToNumber(expense),
    balance: tenThousandthsToNumber(income - expense),
    coverage: '',
    days: days.map(showDay),
  }
}

/** The same after asking the server for records of that month that this device lacks. */
export async function loadMonthBill(period = formatLocalMonth()): Promise<MonthView> {
  if (!hasStoredUser()) return buildMonthBill(period)
  return shareInFlight(requestKey('month', captureIdentity(), period), async () => {
    const identity = await openLedger('账号或账本已切换，取消旧月度请求')
    const isMonth = period.length > 4
    if (isMonth && navigator.onLine && getAuthToken()) await bringMonth(period, identity).catch(() => {})
    assertSameBook(identity, `账号或账本已切换，取消旧${isMonth ? '月' : '年'}度响应`)
    return buildMonthBill(period)
  })
}

/** Income and expense of each month of the book, newest first. */
export function getMonthlySummaries(): MonthSummaryRow[] {
  if (!hasStoredUser() || !getActiveBookId() || !isRepositoryHydrated()) return []
  return finishNow(monthTotals()).map(summarize)
}

/** The same, without holding up the page when the whole book has to be added up. */
export async function loadMonthlyBillSummaries(): Promise<MonthSummaryRow[]> {
  if (!hasStoredUser()) return []
  const identity = captureIdentity()
  await ensureRepositoryReady()
  const totals = await finishInSlices(monthTotals())
  assertSameBook(identity, '账号或账本已切换，取消旧账单汇总')
  return totals.map(summarize)
}

async function bringMonth(year_month: string, { bookId }: SessionIdentity) {
  const wasDownloaded = isBookDownloaded()
  const sent = { book_id: bookId, query: { year_month } }
  const { days } = await ask('GET /api/transactions/month', sent, '', { patience: 10_000 })
  await cacheServerRows(
    days.flatMap((day) => day.items),
    bookId,
    wasDownloaded,
  )
}

const copies = new WeakMap<TransactionRow, TransactionRow>()

/**
 * Copies a record. Its category and account may have been renamed since it was made, and a transfer names both accounts.
 * The copy stays the same object until the record or a name changes: what is the same is not drawn anew.
 */
function namingAsToday(records: TransactionRow[]) {
  const categories = new Map(getCachedCategories().map((category) => [category.id, category]))
  const accounts = new Map(getCachedAccounts().map((account) => [account.id, account]))
  const nameOf = ({ account_id, account_name }: TransactionRow) =>
    accounts.get(account_id ?? '')?.name || account_name
  const routes = transferRoutes(records, nameOf)
  return (row: TransactionRow) => {
    const category = categories.get(row.category_id ?? '')
    const category_name = category?.name || row.category_name
    const category_icon = category?.icon_key || row.category_icon
    const account_name = routes.get(row.batch_id ?? '') ?? nameOf(row)
    const known = copies.get(row)
    const isNamedSo =
      known?.category_name === category_name &&
      known?.category_icon === category_icon &&
      known?.account_name === account_name
    if (known && isNamedSo) return known
    const copy = { ...copyRow(row), category_name, category_icon, account_name }
    copies.set(row, copy)
    return copy
  }
}

const summarize = ([month, { income, expense }]: [string, MonthTotal]): MonthSummaryRow => ({
  year_month: month,
  month_str: monthName(month),
  month_income: tenThousandthsToNumber(income),
  month_expense: tenThousandthsToNumber(expense),
  month_balance: tenThousandthsToNumber(income - expense),
})
