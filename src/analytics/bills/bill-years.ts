import { sumMonthlySummaries } from '@/ledger/money'
import type { MonthSummaryRow } from '@/link/records/month-views'

export interface YearBillRow {
  year: string
  total_income: number
  total_expense: number
  total_balance: number
}

/** This year and every other one with records, newest first. */
export const listYears = (months: MonthSummaryRow[], thisYear: string) =>
  [...new Set([thisYear, ...months.map(({ year_month }) => year_month.slice(0, 4))])].sort().reverse()

export const monthsOfYear = (months: MonthSummaryRow[], year: string) =>
  months.filter(({ year_month }) => year_month.startsWith(`${year}-`))

/** The years in which money came or went, and the selected one in any case. */
export const sumYears = (months: MonthSummaryRow[], years: string[], selected: string): YearBillRow[] =>
  years
    .map((year) => {
      const { income, expense, balance } = sumMonthlySummaries(monthsOfYear(months, year))
      return { year, total_income: income, total_expense: expense, total_balance: balance }
    })
    .filter(({ year, total_income, total_expense }) => total_income || total_expense || year === selected)
