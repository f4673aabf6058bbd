import { financialHealthScore, forecastSavings } from '@/ledger/budgets/forecast'
import { formatLocalMonth } from '@/ledger/calendar'
import { roundDivide } from '@/ledger/cents'
import { fullMonthName } from '@/ledger/date-names'
import { monthAfter } from '@/ledger/dates'
import { percentOf, sumExact } from '@/ledger/exact-amounts'
import { currencyExponent } from '@/ledger/money'
import type { CategoryRow } from '@/ledger/types'
import type { AiBudgetProposal, AiBudgetRequest, ProposedBudget } from '@/protocol/budgets'
import { shownAmount, tellAmount } from '../accounting/amounts'
import { sumRecords, type RecordSum } from '../accounting/record-sums'
import type { Membership } from '../requests/membership'
import { openJournal } from '../journal/journal'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { readDue } from './due'
import { readPeriod } from './period'
import { spendingOf } from './summary'

const MOST_MONTHS = 6

/** Tenths of what was spent so far. */
const STRATEGIES = { BALANCED: 10n, AGGRESSIVE: 9n, CONSERVATIVE: 11n }

type MonthSum = RecordSum<'month' | 'category_id'>

/** What a category cost in each month, in their order. */
interface Habit {
  category: CategoryRow
  costs: bigint[]
  total: bigint
  /** What it has cost in the period of the budget, and what is still due. */
  certain: bigint
}

/**
 * Makes a budget from the averages of the last months that have ended. It is never less than what the period has cost
 * already, or will for certain.
 */
export function proposeBudget(
  database: Database,
  book: Membership,
  { strategy, ...question }: AiBudgetRequest,
): AiBudgetProposal {
  const period = readPeriod(question)
  const { type: period_type, year, month } = period
  const months = listWholeMonths(database, book.id)
  const spent = sumCategories(database, book.id, months, 'EXPENSE')
  const expense = totalOf(spent)
  if (!expense) throw new Refusal(422, '还没有一整个月的支出记录，记满一个月后再来测算吧')

  const income = totalOf(sumCategories(database, book.id, months, 'INCOME'))
  const known = openJournal(database, book).listLive('category')
  const certain = [
    ...spendingOf(database, book.id)(period.first, period.last),
    ...readDue(database, book, period, known),
  ]
  const habits = readHabits(known, months, spent, certain)
  const propose = describeBudgets(book.currency, period_type === 'YEAR' ? 12n : 1n, STRATEGIES[strategy])
  const categories = habits.map(propose).filter(({ suggested_amount }) => suggested_amount > 0)
  const overall = categories.reduce((sum, { suggested_amount }) => sum + suggested_amount, 0)
  const usual = categories.reduce((sum, { avg_spent }) => sum + avg_spent, 0)
  return {
    period_type,
    year,
    month,
    overall_suggested_budget: overall,
    predicted_monthly_savings: forecastSavings(usual, overall),
    financial_health_score: financialHealthScore(income, expense),
    insights: tellInsights(habits, months, expense, book.currency),
    categories,
  }
}

/**
 * The last months that have ended and that the book has seen from their first day. Where there is none, one may do that it
 * has seen nearly so.
 */
function listWholeMonths(database: Database, bookId: string): string[] {
  const { first } = database.get<{ first: string | null }>(
    `SELECT min(trans_date) AS first FROM live
     WHERE book_id = ? AND entity_type = 'transaction' AND NOT coalesce(is_initial, 0)`,
    bookId,
  )!
  const present = formatLocalMonth()
  const months = Array.from({ length: MOST_MONTHS }, (_, index) => monthAfter(present, index - MOST_MONTHS))
  const seenFrom = (day: string) => months.filter((month) => first && first <= `${month}-${day}`)
  return seenFrom('01').length ? seenFrom('01') : seenFrom('05')
}

function sumCategories(
  database: Database,
  book: string,
  months: string[],
  type: CategoryRow['type'],
): MonthSum[] {
  if (!months.length) return []
  const days = { first: months[0]!, last: `${months.at(-1)}~` }
  return sumRecords(database, { book, days, type, by: ['month', 'category_id'] })
}

const totalOf = (sums: MonthSum[]) => sumExact(sums.map(({ amount_minor }) => amount_minor))

/** What has no category, or had one that is gone, counts for the budget like everything else. */
const UNCATEGORISED: CategoryRow = { id: '', name: '未分类', icon_key: 'other', type: 'EXPENSE' }

/** The largest first. */
function readHabits(
  categories: CategoryRow[],
  months: string[],
  spent: MonthSum[],
  needed: [category: string, amount: bigint][],
): Habit[] {
  const own = categories.filter(({ type }) => type === 'EXPENSE')
  const ids = new Set<string | null>(own.map(({ id }) => id))
  const costs = new Map<string, bigint>()
  const add = (time: string, category: string | null, amount: bigint) => {
    const key = `${time} ${ids.has(category) ? category : UNCATEGORISED.id}`
    costs.set(key, (costs.get(key) ?? 0n) + amount)
  }
  for (const { month, category_id, amount_minor } of spent) add(month, category_id, amount_minor)
  for (const [category, amount] of needed) add('certain', category, amount)
  const costOf = (time: string, { id }: CategoryRow) => costs.get(`${time} ${id}`) ?? 0n
  return [...own, UNCATEGORISED]
    .map((category) => {
      const ofMonths = months.map((month) => costOf(month, category))
      return { category, costs: ofMonths, total: sumExact(ofMonths), certain: costOf('certain', category) }
    })
    .filter(({ total, certain }) => total || certain)
    .sort((a, b) => Number(b.total - a.total))
}

/** For periods of so many months. Suggestions are whole tens of the currency. */
function describeBudgets(currency: string, length: bigint, tenths: bigint) {
  const ten = 10n ** BigInt(currencyExponent(currency) + 1)
  return ({ category, costs, total, certain }: Habit): ProposedBudget => {
    const months = BigInt(costs.length)
    const paid = costs.filter(Boolean).length
    const average = tellAmount(roundDivide(total, 1n, months), currency)
    const all = paid === costs.length
    const usual = roundDivide(total * length, tenths, months * 10n * ten)
    const least = (certain + ten - 1n) / ten
    const past =
      costs.length === 1
        ? `上月支出 ${average}`
        : `近 ${costs.length} 个月${all ? '' : `有 ${paid} 个月支出，`}月均 ${average}`
    return {
      category_id: category.id,
      category_name: category.name,
      category_icon: category.icon_key,
      suggested_amount: Number(least > usual ? least : usual) * 10,
      avg_spent: shownAmount(roundDivide(total, length, months), currency),
      rationale: least > usual ? `已支出和到期的共 ${tellAmount(certain, currency)}` : past,
      is_essential: all,
    }
  }
}

function tellInsights(habits: Habit[], months: string[], expense: bigint, currency: string): string[] {
  const [first, last] = [months[0]!, months.at(-1)!].map(fullMonthName)
  const insights = [first === last ? `按${last}的账目推算` : `按${first}至${last}的账目推算`]
  const [largest] = habits
  if (largest) {
    const share = Math.round(percentOf(largest.total, expense))
    insights.push(`「${largest.category.name}」花得最多，占全部支出的 ${share}%`)
  }

  const [grown] = habits
    .map(({ category, costs }) => ({ category, growth: growthOf(costs) }))
    .sort((a, b) => Number(b.growth - a.growth))
  if (grown && grown.growth > 0n) {
    const growth = tellAmount(grown.growth, currency)
    insights.push(`「${grown.category.name}」涨得最多，上月比之前的月均多 ${growth}`)
  }
  return insights
}

/** By how much the last month lies above the average of those before. */
function growthOf(costs: bigint[]): bigint {
  const former = costs.slice(0, -1)
  return former.length ? costs.at(-1)! - roundDivide(sumExact(former), 1n, BigInt(former.length)) : 0n
}
