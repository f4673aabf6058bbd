import { countDeeds } from '@/ledger/transfer-legs'
import type { MonthView } from '@/ledger/types'
import type { MonthSummaryRow } from '@/link/records/month-views'
import { compareExpenses, largestExpenses, shareExpenses } from './expense-shares'
import { monthBars } from './month-bars'
import { personaBadges } from './persona-badges'
import type { ReportPeriod } from './report-period'
import { trendCurve } from './trend-curve'

export type ReportFigures = ReturnType<typeof reckonReport>

const LARGEST_SHOWN = 3

/** All figures of a report, from the records of its period and of the one before. */
export function reckonReport(
  period: ReportPeriod,
  bill: MonthView,
  formerBill: MonthView,
  months: MonthSummaryRow[],
) {
  const records = recordsOf(bill)
  const { total_expense: totalExpense, total_income: totalIncome } = bill
  const shares = shareExpenses(records, totalExpense)
  const formerShares = shareExpenses(recordsOf(formerBill), formerBill.total_expense)
  const incomes = records.filter(({ type }) => type === 'INCOME')
  return {
    totalExpense,
    totalIncome,
    balance: bill.balance,
    formerBalance: formerBill.balance,
    recordCount: countDeeds(records),
    incomeCategories: new Set(incomes.map(({ category_name }) => category_name || '收入')).size,
    shares,
    largest: largestExpenses(records, LARGEST_SHOWN),
    curve: trendCurve(records, period),
    bars: monthBars(months, period.current),
    changes: compareExpenses(shares, formerShares),
    badges: personaBadges({ isYear: period.isYear, records, shares, totalExpense, totalIncome }),
  }
}

const recordsOf = ({ days }: MonthView) => days.flatMap(({ items }) => items)
