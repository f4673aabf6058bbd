import { roundDivide } from '../cents'
import { addDays, dayIn, monthAfter, monthOf } from '../dates'
import { sumExact } from '../exact-amounts'
import type { BudgetPeriod } from './period'
import type { SpendingBetween } from './spending'

export interface Forecast {
  /** What the period will have cost. */
  total: bigint
  /** What a month usually costs. Without former months the period goes on as it began. */
  usual?: bigint
}

const MONTHS_BACK = [1, 2, 3]

/** The one answer to where a period ends, for budgets and insights, here and on the server. */
export function forecastSpending(period: BudgetPeriod, spentBetween: SpendingBetween): Forecast {
  const { type, first, last, today, isCurrent, elapsedDays, totalDays } = period
  const spent: Spent = (from, to) => sumExact(spentBetween(from, to).values())
  const soFar = spent(first, today < last ? today : last)
  const former = type === 'MONTH' && isCurrent ? readFormerMonths(today, spent) : undefined
  const rest = former?.rest ?? roundDivide(soFar, BigInt(totalDays - elapsedDays), BigInt(elapsedDays || 1))
  // What is dated ahead belongs to the rest, until it alone costs more.
  const ahead = spent(first, last) - soFar
  return { total: soFar + (rest > ahead ? rest : ahead), usual: former?.whole }
}

type Spent = (first: string, last: string) => bigint

/** What the last months and the days after this one have usually cost, if the book knows these days of any. */
function readFormerMonths(today: string, spent: Spent) {
  const day = Number(today.slice(8))
  const lastDay = Number(dayIn(monthOf(today), 31).slice(8))
  const costs = MONTHS_BACK.map((back) => monthAfter(monthOf(today), -back))
    // A book that began later in a month has not seen all of its rest.
    .filter((month) => spent(`${monthAfter(month, -1)}-01`, dayIn(month, day)))
    .map((month) => ({
      whole: spent(`${month}-01`, dayIn(month, 31)),
      rest: spent(addDays(dayIn(month, day), 1), dayIn(month, lastDay)),
    }))
    // Whoever recorded nothing for a whole month was away from the book, not from the shops.
    .filter(({ whole }) => whole)
  if (!costs.length) return undefined
  return { whole: median(costs.map(({ whole }) => whole)), rest: median(costs.map(({ rest }) => rest)) }
}

/** Whoever bought a car in one month of three does not buy a third of one in each. */
function median(amounts: bigint[]) {
  const last = amounts.length - 1
  const sorted = [...amounts].sort((a, b) => Number(a - b))
  return roundDivide(sorted[Math.floor(last / 2)]! + sorted[Math.ceil(last / 2)]!, 1n, 2n)
}

/** What a month or a year would leave, if everything else went on as before, in whole units of the currency. */
export function forecastSavings(usualSpending: number, budget: number): number {
  const saved = Math.round(usualSpending - budget)
  // A budget above the usual spending still holds back a little.
  return saved > 0 ? saved : Math.max(0, Math.round(budget * 0.08))
}

/** The share of their income that a family did not spend: 0 to 100. */
export function financialHealthScore(income: bigint, expense: bigint): number {
  return income > expense ? Math.round(Number(((income - expense) * 1000n) / income) / 10) : 0
}
