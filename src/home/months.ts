// Months are texts of the form `YYYY-MM`, which sort by time.

export const monthOf = (date: string) => date.slice(0, 7)

export function previousMonth(month: string): string {
  const { year, number } = partsOf(month)
  return number === 1 ? monthText(year - 1, 12) : monthText(year, number - 1)
}

export const monthText = (year: number, number: number) => `${year}-${String(number).padStart(2, '0')}`

/** `5月`, with its year when that is not the year of the month beside it. */
export function shortMonthName(month: string, beside: string): string {
  const { year, number } = partsOf(month)
  return year === partsOf(beside).year ? `${number}月` : `${year}年${number}月`
}

export function fullMonthName(month: string): string {
  const { year, number } = partsOf(month)
  return year && number ? `${year}年${number}月` : month
}

export function partsOf(month: string) {
  const [year, number] = month.split('-').map(Number)
  return { year: year ?? NaN, number: number ?? NaN }
}
