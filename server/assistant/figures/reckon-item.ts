/*
 * Reckons the profit or loss of one subject in a period and answers with a sentence and an
 * `ITEM_PROFIT` card. One summary, limited to the subject's selections, feeds everything: the
 * totals directly, the monthly breakdown through its sums per day. Amounts are reckoned as bigint
 * minor units and converted only for showing. With no records found, the answer is a sentence
 * without a card.
 */
import { monthOf } from '@/ledger/dates'
import type { MonthlyProfit } from '@/protocol/assistant'
import { shownAmount, tellAmount } from '../../accounting/amounts'
import type { Answer } from './answer'
import type { Asked } from './asked'
import type { Subject } from './look-up'
import type { Period } from '../../accounting/period'
import { isEmpty, rateOf } from './report-month'
import { sumUp, type Summary } from '../../accounting/summary'

/** Reckons what something cost and brought in. `isWhole` is true when nobody has said of which time. */
export async function reckonItem(
  { database, book }: Asked,
  { name, selections }: Subject,
  period: Period,
  isWhole = false,
): Promise<Answer> {
  const summary = await sumUp(database, book, period, selections)
  // Reading the latest month with `!` further down leans on this return.
  if (isEmpty(summary)) return { content: `${period.name}没有与「${name}」有关的收支。` }

  const { currency } = book
  const { EXPENSE, INCOME } = summary
  const profit = INCOME.amount - EXPENSE.amount
  const months = listMonths(summary, currency)
  const latest = months.at(-1)!.month
  // Narrowing down is offered only when no time was named and there are at least two months to
  // choose from.
  const asks = isWhole && months.length > 1
  // Without revenue the margin is left out, since it would divide by zero: spreading 0n adds no
  // key. A profit of exactly zero is worded as 盈利.
  return {
    content: `${period.name}「${name}」${profit < 0n ? '亏损' : '盈利'} **${tellAmount(profit < 0n ? -profit : profit, currency)}**。`,
    card_type: 'ITEM_PROFIT',
    card_data: {
      currency,
      entity: name,
      target_period: period.name,
      total_cost: shownAmount(EXPENSE.amount, currency),
      cost_count: EXPENSE.count,
      total_revenue: shownAmount(INCOME.amount, currency),
      revenue_count: INCOME.count,
      net_profit: shownAmount(profit, currency),
      ...(INCOME.amount && { profit_margin: rateOf(profit, INCOME.amount) }),
      monthly_breakdown: months,
      ...(asks && {
        clarification_question: '这是全部记录的结果。想只看一段时间吗？',
        suggested_replies: [`聚焦${latest}【${name}】核算`, `聚焦${latest.slice(0, 4)}年【${name}】核算`],
      }),
    },
  }
}

function listMonths({ EXPENSE, INCOME }: Summary, currency: string): MonthlyProfit[] {
  const months = new Map<string, { cost: bigint; revenue: bigint }>()
  // Hands out the object held in the map, so `+=` on it changes the total in place. A month with
  // costs only keeps a revenue of 0n, and the other way round.
  const monthWith = (day: string) => {
    const month = monthOf(day)
    if (!months.has(month)) months.set(month, { cost: 0n, revenue: 0n })
    return months.get(month)!
  }
  for (const [day, amount] of EXPENSE.days) monthWith(day).cost += amount
  for (const [day, amount] of INCOME.days) monthWith(day).revenue += amount
  // Expenses are walked first, so a month with income only can land behind later ones. The caller
  // takes the last entry as the latest month and needs this order.
  return [...months]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([month, { cost, revenue }]) => ({
      month,
      cost: shownAmount(cost, currency),
      revenue: shownAmount(revenue, currency),
      profit: shownAmount(revenue - cost, currency),
    }))
}
