/*
 * Turns the name of a time range into the first and last day it covers, counted from today.
 */
import { addDays, mondayOf, monthAfter, monthOf, readMonth } from '@/ledger/dates'
import type { CockpitQuestion } from '@/protocol/console/cockpit'
import { daysOf } from '../../accounting/record-sums'
import type { Days } from '../../journal/months'

/** The days around today that each period covers. */
export const PERIODS: Record<CockpitQuestion['time_range'], (today: string) => Days> = {
  today: daysOf,
  week: (today) => ({ first: mondayOf(today), last: addDays(mondayOf(today), 6) }),
  month: (today) => daysOf(monthOf(today)),
  quarter(today) {
    // Goes back to the first month of the quarter: in May (5 - 1) % 3 is 1, so one month back, to
    // April.
    const first = monthAfter(monthOf(today), -((readMonth(today).month - 1) % 3))
    return { first, last: daysOf(monthAfter(first, 2)).last }
  },
  year: (today) => daysOf(today.slice(0, 4)),
  all: () => daysOf(''),
}
