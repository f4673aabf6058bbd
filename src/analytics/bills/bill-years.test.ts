import { expect, test } from 'vitest'
import type { MonthSummaryRow } from '@/link/records/month-views'
import { listYears, sumYears } from './bill-years'

const month = (year_month: string, month_income: number, month_expense: number): MonthSummaryRow => ({
  year_month,
  month_str: '',
  month_income,
  month_expense,
  month_balance: month_income - month_expense,
})

test('a year is the exact sum of its months, and one where no money moved is listed only when it is selected', () => {
  const months = [month('2026-02', 0.1, 0), month('2026-01', 0.2, 0.1), month('2024-12', 0, 0)]
  const years = listYears(months, '2027')
  expect(years).toEqual(['2027', '2026', '2024'])
  const of2026 = { year: '2026', total_income: 0.3, total_expense: 0.1, total_balance: 0.2 }
  const nothing = { total_income: 0, total_expense: 0, total_balance: 0 }
  expect(sumYears(months, years, '2027')).toEqual([{ year: '2027', ...nothing }, of2026])
  expect(sumYears(months, years, '2024')).toEqual([of2026, { year: '2024', ...nothing }])
})
