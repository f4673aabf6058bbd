import { formatLocalDate, weekdayName } from './calendar'
import { dayHeading } from './date-names'
import { tenThousandthsToNumber, toTenThousandths } from './money'
import { compareWithinDay } from './records'
import type { DayGroup, TransactionRow } from './types'

/** The records of a day and their exact sums, in ten-thousandths of the main unit. */
interface Day {
  date: string
  expense: bigint
  income: bigint
  items: TransactionRow[]
}

/** The days of a list of records, newest first, each with its exact totals. */
export const groupEntriesByDay = (rows: Iterable<TransactionRow>): DayGroup[] => sumByDay(rows).map(showDay)

/** `take` may give a row another form on its way. */
export function sumByDay(rows: Iterable<TransactionRow>, take = (row: TransactionRow) => row): Day[] {
  const days = new Map<string, Day>()
  for (const row of rows) {
    const date = row.trans_date || formatLocalDate()
    let day = days.get(date)
    if (!day) days.set(date, (day = { date, expense: 0n, income: 0n, items: [] }))
    day.items.push(take(row))
    if (row.type === 'EXPENSE') day.expense += toTenThousandths(row)
    else if (row.type === 'INCOME') day.income += toTenThousandths(row)
  }
  return [...days.values()].sort((a, b) => (a.date < b.date ? 1 : -1))
}

export function showDay({ date, expense, income, items }: Day): DayGroup {
  return {
    date_str: date,
    display_date: dayHeading(date),
    weekday: weekdayName(date),
    total_expense: tenThousandthsToNumber(expense),
    total_income: tenThousandthsToNumber(income),
    items: items.sort(compareWithinDay),
  }
}
