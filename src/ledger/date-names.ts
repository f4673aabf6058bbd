import { readMonth } from './dates'

// Days and months as one reads them.

/** `5月` */
export const monthName = (month: string) => `${readMonth(month).month}月`

/** `2027年5月` */
export const fullMonthName = (month: string) => `${readMonth(month).year}年${monthName(month)}`

/** `5月`, with its year when that is not the year of the month beside it. */
export const shortMonthName = (month: string, beside: string) =>
  readMonth(month).year === readMonth(beside).year ? monthName(month) : fullMonthName(month)

/** `5月3日` */
export const dayName = (date: string) => `${monthName(date)}${Number(date.slice(8))}日`

/** `05月03日`: above the records of a day, where one day stands below the other. */
export const dayHeading = (date: string) => `${date.slice(5, 7)}月${date.slice(8)}日`

/** `2027年05月`: where another month can take its place, and should need no other room. */
export const monthHeading = (month: string) => `${month.replace('-', '年')}月`
