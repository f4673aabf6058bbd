/*
 * Works out the widgets' figures from the local ledger and saves them as finished texts with a few
 * plain numbers beside them. The bill of the current month is reduced to totals and its largest
 * categories, and the budget is added if it is of this month and counted locally. Whatever is left
 * out of the result stays as the stored snapshot has it, as long as that is still current.
 */
import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import { chinaToday, formatLocalDate, formatLocalMonth } from '@/ledger/calendar'
import { percentOf } from '@/ledger/exact-amounts'
import { tenThousandthsToNumber, toTenThousandths } from '@/ledger/money'
import { countDeeds } from '@/ledger/transfer-legs'
import type { MonthView } from '@/ledger/types'
import { isRepositoryHydrated } from '@/storage/session'
import { getLocalBudgetSummary } from '../budgets/budgets'
import { hasStoredUser } from '../login/credentials'
import { buildMonthBill } from '../records/month-views'
import { guessCategoryEmoji } from './category-emoji'
import { saveWidgetSnapshot, widgetMoney, type BudgetFigures, type MonthFigures } from './widget-snapshot'

const MOST_CATEGORIES = 4

/** Tells the widgets how the current month and its budget stand in the ledger. After a sign-out they show nothing. */
export function feedWidgetSnapshot() {
  // Saving without changes still hands the shell a snapshot, so the widgets hear of the sign-out
  // even if the next line ends the run.
  if (!hasStoredUser()) saveWidgetSnapshot()
  // Leaves the last figures standing instead of replacing them with those of a ledger that is not
  // loaded yet.
  if (!isRepositoryHydrated()) return
  const month = buildMonthBill(formatLocalMonth())
  saveWidgetSnapshot({ ...monthFigures(month), ...budgetFigures(getLocalBudgetSummary()) })
}

function monthFigures({ total_income, total_expense, balance, days }: MonthView): MonthFigures {
  const today = days.find(({ date_str }) => date_str === formatLocalDate())
  // The sign of the balance stands before the currency: -806 becomes "-¥ 806.00", and a balance of
  // zero gets a plus.
  return {
    month_income: widgetMoney(total_income),
    month_expense: widgetMoney(total_expense),
    month_expense_val: total_expense,
    month_balance: (balance < 0 ? '-' : '+') + widgetMoney(Math.abs(balance)),
    month_tx_count: `${countDeeds(days.flatMap(({ items }) => items))}笔流水`,
    today_expense: widgetMoney(today?.total_expense ?? 0),
    top_categories: largestCategories(days, total_expense),
  }
}

/**
 * Adds up expenses by category name. The sums are whole ten-thousandths in bigints, so many small
 * amounts add up without rounding errors.
 */
function largestCategories(days: MonthView['days'], expense: number): MonthFigures['top_categories'] {
  const categories = new Map<string, { icon: string; sum: bigint }>()
  for (const item of days.flatMap(({ items }) => items)) {
    if (item.type !== 'EXPENSE') continue
    const name = item.category_name || '其他'
    // The first record of a category settles its icon; later ones only add to the sum.
    const icon = categories.get(name)?.icon ?? guessCategoryEmoji(item.category_icon || name)
    const sum = (categories.get(name)?.sum ?? 0n) + toTenThousandths(item)
    categories.set(name, { icon, sum })
  }
  const whole = toTenThousandths({ amount: expense })
  return [...categories]
    .sort(([, a], [, b]) => Number(b.sum - a.sum))
    .slice(0, MOST_CATEGORIES)
    .map(([name, { icon, sum }]) => {
      // The share is of the whole expense, not of the categories shown, so the shares need not add
      // up to 100. With 1,234.5 of 1,306 it reads "94.5%" and the progress is 95.
      const share = percentOf(sum, whole)
      return {
        name,
        amount: widgetMoney(tenThousandthsToNumber(sum)),
        icon,
        percentage: `${share.toFixed(1)}%`,
        progress: Math.round(share),
      }
    })
}

/** Only what was worked out here is as new as the records beside it. */
export function budgetFigures(summary?: BudgetSummary): Partial<BudgetFigures> {
  const { year, month } = chinaToday()
  const isOfNow = summary?.period_type === 'MONTH' && summary.year === year && summary.month === month
  // A missing summary ends here too. The empty object adds nothing when spread, so the stored
  // budget figures are not overwritten.
  if (!isOfNow || summary.coverage.source !== 'local') return {}
  const { overall_total_budget, burn_rate } = summary
  const isSet = overall_total_budget > 0
  // Of no budget nothing is used up, and nothing is left.
  const { overall_remaining, overall_percent } = isSet
    ? summary
    : { overall_remaining: 0, overall_percent: 0 }
  // Progress stops at 100 when the budget is overspent, while the remaining amount may go below
  // zero.
  return {
    budget_remaining: widgetMoney(overall_remaining),
    budget_remaining_val: overall_remaining,
    budget_progress: Math.min(100, Math.round(overall_percent)),
    budget_label: `${month}月总预算进度`,
    total_budget: isSet ? widgetMoney(overall_total_budget) : '未设置预算',
    daily_avg_budget:
      isSet && burn_rate ? `日均可用 ${widgetMoney(burn_rate.daily_recommended)}` : '日均额度暂不可用',
  }
}
