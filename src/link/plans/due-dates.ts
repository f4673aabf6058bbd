import { twoDigits, validateDate } from '@/ledger/calendar'
import { addDays, dayIn, isoWeek, mondayOf, monthAfter, monthOf } from '@/ledger/dates'
import { Failure } from '@/base/failure'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'

// Only the present month, week or day counts: what fell due in it is made up, what an earlier one missed is not.

export const PLAN_TIMEZONE = 'Asia/Shanghai'

/** The day for which the plan is to be booked now, if there is one. */
export function dueDateOfPlan(plan: ScheduledPlan, now = new Date()): string | undefined {
  const today = todayOfPlan(plan, now)
  const due = dayOfPeriod(plan, today)
  const isBooked =
    plan.lastRunDate === due ||
    (plan.cycle === 'MONTHLY' && plan.lastRunMonth === monthOf(due)) ||
    (plan.cycle === 'WEEKLY' && plan.lastRunWeek === weekName(due))
  if (isBooked || due > today) return undefined
  return plan.start_date && due < validateDate(plan.start_date) ? undefined : due
}

/** The first day of the period after the present one. */
export function nextCycleStartDate(plan: ScheduledPlan, now = new Date()): string {
  const today = todayOfPlan(plan, now)
  if (plan.cycle === 'MONTHLY') return `${monthAfter(monthOf(today), 1)}-01`
  return plan.cycle === 'WEEKLY' ? addDays(mondayOf(today), 7) : addDays(today, 1)
}

/** Names the period of a due day. Two bookings for one period are the same booking. */
export function periodKey({ cycle }: ScheduledPlan, due: string): string {
  const period = { MONTHLY: monthOf, WEEKLY: mondayOf, DAILY: (day: string) => day }[cycle](due)
  return `${cycle}:${period}`
}

/** Gives the plan's day as a number, or refuses one that its cycle does not have. */
export function validateDayOfCycle({ cycle, dayOfCycle }: ScheduledPlan): number {
  const day = Number(dayOfCycle)
  const isAmong = (last: number) => Number.isInteger(day) && day >= 1 && day <= last
  if (cycle === 'MONTHLY' && !isAmong(31)) throw new Failure('每月日期须为 1–31')
  if (cycle === 'WEEKLY' && !isAmong(7)) throw new Failure('每周日期须为 1–7')
  return day
}

/** The plan's day in the period of `today`; a month that is too short has it on its last day. */
function dayOfPeriod(plan: ScheduledPlan, today: string): string {
  const day = validateDayOfCycle(plan)
  if (plan.cycle === 'MONTHLY') return dayIn(monthOf(today), day)
  if (plan.cycle === 'WEEKLY') return addDays(mondayOf(today), day - 1)
  if (plan.cycle === 'DAILY') return today
  throw new Failure('计划周期无效')
}

export function todayOfPlan({ timezone }: Pick<ScheduledPlan, 'timezone'>, now = new Date()): string {
  const format = new Intl.DateTimeFormat('en', {
    timeZone: timezone || PLAN_TIMEZONE,
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
  })
  const parts = Object.fromEntries(format.formatToParts(now).map(({ type, value }) => [type, value]))
  return `${parts.year}-${parts.month}-${parts.day}`
}

/** `2026-W53` */
function weekName(day: string): string {
  const { year, week } = isoWeek(day)
  return `${year}-W${twoDigits(week)}`
}
