import { readMonth } from '@/ledger/dates'

export function fullMonthName(month: string): string {
  const { year, month: number } = readMonth(month)
  return `${year}年${number}月`
}

/** `5月`, with its year when that is not the year of the month beside it. */
export function shortMonthName(month: string, beside: string): string {
  const { year, month: number } = readMonth(month)
  return year === readMonth(beside).year ? `${number}月` : fullMonthName(month)
}
