import { addDays, readMonth } from '@/ledger/dates'

const FIXED_HOLIDAYS = ['01-01', '05-01', '05-02', '10-01', '10-02', '10-03']

/** The first and last day on which each can fall. */
const SPRING = ['01-20', '02-24']
const DRAGON_BOATS = ['05-27', '06-26']
const MID_AUTUMN = ['09-07', '10-09']

/** Month and day of the Chinese calendar, as in `8/15`. It is slow to ask, so only days that can be meant are. */
const chineseCalendar = new Intl.DateTimeFormat('en-u-ca-chinese', {
  month: 'numeric',
  day: 'numeric',
  timeZone: 'UTC',
})
const lunarDay = (day: string) => chineseCalendar.format(new Date(day))

const isWithin = (day: string, [first, last]: string[]) => day.slice(5) >= first! && day.slice(5) <= last!

/** From New Year's Eve to the third day of the year. */
export const isSpringFestival = (day: string) =>
  isWithin(day, SPRING) && ['1/1', '1/2', '1/3', '1/4'].includes(lunarDay(addDays(day, 1)))

export const isMidAutumn = (day: string) => isWithin(day, MID_AUTUMN) && lunarDay(day) === '8/15'

const isDragonBoatFestival = (day: string) => isWithin(day, DRAGON_BOATS) && lunarDay(day) === '5/5'

/** The fourth or fifth of April: the sun decides, and this holds for the whole century. */
function isTombSweeping(day: string): boolean {
  const year = readMonth(day).year % 100
  return day.slice(5) === `04-0${Math.floor(year * 0.2422 + 4.81) - Math.floor(year / 4)}`
}

/** The days of the festivals themselves, without those that are moved to make a longer holiday. */
export const isPublicHoliday = (day: string) =>
  FIXED_HOLIDAYS.includes(day.slice(5)) ||
  isTombSweeping(day) ||
  isSpringFestival(day) ||
  isDragonBoatFestival(day) ||
  isMidAutumn(day)
