import { dayName } from '@/ledger/date-names'
import { addDays } from '@/ledger/dates'
import type { Period } from '../../accounting/period'

const FEASTS: [names: string, firstDay: string, days: number][] = [
  ['元旦', '01-01', 1],
  ['情人节', '02-14', 1],
  ['五一|劳动节', '05-01', 5],
  ['儿童节', '06-01', 1],
  ['国庆', '10-01', 7],
  ['双十一|双11', '11-11', 1],
  ['双十二|双12', '12-12', 1],
  ['圣诞', '12-25', 1],
]

/** The first days of the Chinese years from 2020 on. People celebrate from the eve for a week. */
const NEW_YEARS =
  '01-25 02-12 02-01 01-22 02-10 01-29 02-17 02-06 01-26 02-13 02-03 01-23 02-11 01-31 02-19 02-08 01-28 02-15 02-04 01-24 02-12'
const NEW_YEAR = '春节|过年'
const EVE_AND_WEEK = 8

export const FEAST = [NEW_YEAR, ...FEASTS.map(([names]) => names)].join('|')

/** The days of a feast in a year, as far as we know them. */
export function feastIn(year: number, name: string, days?: number): Period | undefined {
  if (NEW_YEAR.includes(name)) {
    const day = NEW_YEARS.split(' ')[year - 2020]
    return day ? periodOf(`${year}年${name}`, addDays(`${year}-${day}`, -1), days || EVE_AND_WEEK) : undefined
  }
  const [, day, count] = FEASTS.find(([names]) => names.split('|').includes(name))!
  return periodOf(`${year}年${name}`, `${year}-${day}`, days || count)
}

function periodOf(name: string, first: string, count: number): Period {
  const last = addDays(first, count - 1)
  const days = first === last ? dayName(first) : `${dayName(first)}至${dayName(last)}`
  return { first, last, name: `${name}（${days}）` }
}
