import type { BudgetPeriod } from '@/ledger/budgets/period'
import { addDays, dayIn, monthOf, weekdayOf } from '@/ledger/dates'
import { toMinorUnits } from '@/ledger/money'
import type { CategoryRow } from '@/ledger/types'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import type { Membership } from '../requests/membership'
import type { Database } from '../database/database'
import { readPlans } from '../preferences/scheduled-plans'

/** What a person's plans will still book in a period, each in its category. What fell due until today, their devices have booked. */
export function readDue(
  database: Database,
  book: Membership,
  { first, last, today }: BudgetPeriod,
  categories: CategoryRow[],
): [category: string, amount: bigint][] {
  const plans: ScheduledPlan[] = JSON.parse(readPlans(database, book.user_id, book.id))
  const begin = [first, addDays(today, 1)].sort()[1]!
  const daysFor = openCalendar(begin, last)
  return plans
    .filter(({ enabled, type }) => enabled && type === 'EXPENSE')
    .map((plan) => {
      const { category_id, category, start_date = begin } = plan
      const times = daysFor(plan).filter((day) => day >= begin && day >= start_date && day <= last).length
      const named = categories.find(({ name, type }) => type === 'EXPENSE' && name === category)
      return [category_id || (named?.id ?? ''), BigInt(times) * amountOf(plan, book.currency)]
    })
}

/** Devices book no plan whose amount can't be read. */
function amountOf({ amount }: ScheduledPlan, currency: string): bigint {
  try {
    return BigInt(toMinorUnits(amount, currency))
  } catch {
    return 0n
  }
}

/** Finds the days of plans. It goes through the calendar once: nobody knows how many plans somebody has. */
function openCalendar(first: string, last: string) {
  const days: string[] = []
  for (let day = first; day <= last; day = addDays(day, 1)) days.push(day)
  const months = [...new Set(days.map(monthOf))]
  const weekdays = Array.from({ length: 8 }, (_, weekday) =>
    days.filter((day) => (weekdayOf(day) || 7) === weekday),
  )

  return ({ cycle, dayOfCycle }: ScheduledPlan): string[] => {
    const number = Number(dayOfCycle)
    if (cycle === 'MONTHLY') return months.map((month) => dayIn(month, number))
    return cycle === 'DAILY' ? days : (weekdays[number] ?? [])
  }
}
