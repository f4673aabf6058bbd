import { monthOf } from '@/ledger/dates'
import { groupEntriesByDay } from '@/ledger/day-groups'
import { tenThousandthsToNumber, toTenThousandths } from '@/ledger/money'
import type { DayGroup, MonthView } from '@/ledger/types'

/** A list of days, newest first, with those of one month as they are now. */
export function withMonth(days: readonly DayGroup[], { year_month, days: own }: MonthView): DayGroup[] {
  const newer = days.filter(({ date_str }) => monthOf(date_str) > year_month)
  const older = days.filter(({ date_str }) => monthOf(date_str) < year_month)
  return [...newer, ...own, ...older]
}

/** The list without one record. The totals are those of its own month, whatever older days stand below. */
export function withoutRecord(list: MonthView, id: string): MonthView {
  const days = list.days.flatMap((day) => {
    const items = day.items.filter((item) => String(item.id) !== id)
    return items.length === day.items.length ? day : groupEntriesByDay(items)
  })
  const own = days.filter(({ date_str }) => monthOf(date_str) === list.year_month)
  const income = sum(own.map((day) => day.total_income))
  const expense = sum(own.map((day) => day.total_expense))
  return {
    ...list,
    days,
    total_income: tenThousandthsToNumber(income),
    total_expense: tenThousandthsToNumber(expense),
    balance: tenThousandthsToNumber(income - expense),
  }
}

const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + toTenThousandths({ amount }), 0n)
