import { addDays, dayIn, daysBetween, monthAfter, monthOf } from '@/ledger/dates'
import type { BillCadence, BillWindow } from '@/protocol/recurring-bills'

interface Beat {
  months?: number
  days?: number
  /** By how many days a charge may come too early or too late. */
  slack: number
  /** How often something was charged before it is a rhythm. */
  least: number
}

/** The shortest first. What people do on three workdays is no bill yet: only a whole week tells. */
const BEATS: Record<BillCadence, Beat> = {
  DAILY: { days: 1, slack: 0, least: 7 },
  WEEKLY: { days: 7, slack: 2, least: 3 },
  BIWEEKLY: { days: 14, slack: 3, least: 3 },
  MONTHLY: { months: 1, slack: 5, least: 3 },
  QUARTERLY: { months: 3, slack: 10, least: 3 },
  SEMIANNUAL: { months: 6, slack: 15, least: 3 },
  YEARLY: { months: 12, slack: 20, least: 2 },
}

const CADENCES = Object.keys(BEATS) as BillCadence[]
const DAYS_OF_MONTH = 365.25 / 12

/** Older charges say little about the next one. */
const MOST_CHARGES = 12
/** Whoever stays away for so many periods begins anew. */
const PAUSE = 4

export const slackOf = (cadence: BillCadence) => BEATS[cadence].slack

const lengthOf = (cadence: BillCadence) => {
  const { months = 0, days = 0 } = BEATS[cadence]
  return months * DAYS_OF_MONTH + days
}

function dayAfter(day: string, cadence: BillCadence, count: number): string {
  const { months, days = 0 } = BEATS[cadence]
  return months
    ? dayIn(monthAfter(monthOf(day), months * count), Number(day.slice(8)))
    : addDays(day, days * count)
}

/** The days on which one looks out for a charge that is due. */
export const windowFrom = (due: string, cadence: BillCadence): BillWindow => ({
  start: due,
  end: addDays(due, slackOf(cadence)),
})

/** The first of the days on which charges are due that comes after `day`. */
export function dueAfter(day: string, due: string, cadence: BillCadence): string {
  let count = Math.max(0, Math.floor(daysBetween(due, day) / lengthOf(cadence)) - 1)
  while (dayAfter(due, cadence, count) <= day) count += 1
  return dayAfter(due, cadence, count)
}

/** When the next charge is due after one on `day`. A late one does not delay those that follow, nor does a missed one. */
export const dueAfterCharge = (day: string, due: string, cadence: BillCadence) =>
  dueAfter(addDays(day, slackOf(cadence)), due, cadence)

export interface Rhythm {
  cadence: BillCadence
  /** The day from which on it was charged like this. */
  since: string
  /** The day of the next charge. */
  due: string
}

/** The rhythm in which something was charged on these days, which are in order, if it still goes on. */
export function findRhythm(days: string[], today: string): Rhythm | undefined {
  for (const cadence of CADENCES) {
    const latest = sinceLastPause(days.slice(-MOST_CHARGES), cadence)
    const due = readDue(latest, cadence) ?? readDue(latest, cadence, 1)
    if (due) return isOver(due, cadence, today) ? undefined : { cadence, since: latest[0]!, due }
  }
}

function sinceLastPause(days: string[], cadence: BillCadence): string[] {
  const longest = PAUSE * lengthOf(cadence)
  const follows = days.map((day, index) => index > 0 && daysBetween(days[index - 1]!, day) > longest)
  return days.slice(Math.max(0, follows.lastIndexOf(true)))
}

/**
 * When the next charge is due, if most days follow the beat of the one at `begin`. Of three steps one may go wrong: a charge
 * that is missing, far too late, or one too many.
 */
function readDue(days: string[], cadence: BillCadence, begin = 0): string | undefined {
  const { slack, least } = BEATS[cadence]
  const onTime = days.slice(begin, begin + 1).map((day) => ({ day, step: 0 }))
  let [wrong, astray] = [begin, 0]
  for (const day of days.slice(begin + 1)) {
    const former = onTime.at(-1)!
    const steps = stepsBetween(former.day, day, cadence)
    if (steps) {
      onTime.push({ day, step: former.step + steps })
      wrong += Math.max(steps - 1, astray)
      astray = 0
    } else {
      astray += 1
    }
  }
  const allowed = slack && Math.floor((onTime.length - 1) / 3)
  if (onTime.length < least || wrong + astray > allowed) return undefined

  const next = onTime.at(-1)!.step + 1
  const dues = onTime.map(({ day, step }) => dayAfter(day, cadence, next - step)).sort()
  return dueAfterCharge(days.at(-1)!, dues[Math.floor(dues.length / 2)]!, cadence)
}

/** How many periods lie between two charges: none where the second one does not follow the beat of the first. */
function stepsBetween(former: string, day: string, cadence: BillCadence): number {
  const steps = Math.round(daysBetween(former, day) / lengthOf(cadence))
  const delay = daysBetween(dayAfter(former, cadence, steps), day)
  return Math.abs(delay) > slackOf(cadence) ? 0 : steps
}

/** What has not been charged for a month after it was due has ended. */
const isOver = (due: string, cadence: BillCadence, today: string) =>
  daysBetween(due, today) > slackOf(cadence) + Math.min(lengthOf(cadence), DAYS_OF_MONTH)
