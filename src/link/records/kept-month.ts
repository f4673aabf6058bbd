import { formatLocalMonth } from '@/ledger/calendar'
import type { DayGroup, MonthView, TransactionRow } from '@/ledger/types'
import { isRepositoryHydrated } from '@/storage/session'
import { isBookDownloaded } from '@/storage/views'
import { readViewCache, writeViewCache } from '../copies/view-cache'
import { buildMonthBill } from './month-views'

// What the home page shows while a large ledger is still being read: the current month as it stood when the page was
// last seen.

const VIEW = 'month'
/** As many as the first screen shows: they are read and drawn at once. */
const MOST_RECORDS = 15
const LONGEST_NOTES = 100

export function keepMonth() {
  if (!isRepositoryHydrated() || !isBookDownloaded()) return
  const month = buildMonthBill()
  writeViewCache(VIEW, { ...month, days: newestDays(month.days) })
}

/** The sums are those of the whole month, the records its newest ones. */
export const readKeptMonth = (month = formatLocalMonth()) =>
  readViewCache<MonthView>(VIEW, ({ year_month, days }) => year_month === month && Array.isArray(days))

function newestDays(days: DayGroup[]): DayGroup[] {
  const newest: DayGroup[] = []
  let room = MOST_RECORDS
  for (const day of days) {
    if (room <= 0) break
    newest.push({ ...day, items: day.items.slice(0, room).map(forTheList) })
    room -= day.items.length
  }
  return newest
}

const forTheList = (row: TransactionRow): TransactionRow => ({
  ...row,
  notes: row.notes?.slice(0, LONGEST_NOTES),
  raw_notes: undefined,
  images: undefined,
})
