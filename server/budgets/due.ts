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
  return plans
    .filter(({ enabled, type }) => enabled && type === 'EXPENSE')
    .map((plan) => {
      const { category_id, category, start_date = first } = plan
      const [, , from = last] = [first, addDays(today, 1), start_date].sort()
      const times = countDays(from, last, (day) => isDue(plan, day))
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

function isDue({ cycle, dayOfCycle }: ScheduledPlan, day: string): boolean {
  if (cycle === 'MONTHLY') return day === dayIn(monthOf(day), Number(dayOfCycle))
  return cycle === 'DAILY' || (weekdayOf(day) || 7) === Number(dayOfCycle)
}

function countDays(first: string, last: string, isCounted: (day: string) => boolean): number {
  let count = 0
  for (let day = first; day <= last; day = addDays(day, 1)) count += Number(isCounted(day))
  return count
}
