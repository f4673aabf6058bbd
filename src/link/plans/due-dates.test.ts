/*
 * Pins down when a plan falls due, mostly as tables of a plan, a day and the expected result. A
 * date means that the due day of the present period has come and is not booked; undefined means
 * that there is nothing to book. Tests that depend on the present moment pass it in, so the real
 * clock has no influence.
 */
import { expect, test } from 'vitest'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import { dueDateOfPlan, nextCycleStartDate, periodKey } from './due-dates'

/**
 * Has no time zone, so PLAN_TIMEZONE applies, and no start or last run, so only the day of the
 * cycle decides unless a test adds more.
 */
const plan = (fields: Partial<ScheduledPlan>): ScheduledPlan => ({
  id: 'rent',
  title: '房租',
  type: 'EXPENSE',
  amount: 4500,
  cycle: 'MONTHLY',
  dayOfCycle: 5,
  enabled: true,
  ...fields,
})

/** 14:00 in China is still the same day nearly everywhere. */
const noon = (day: string) => new Date(`${day}T14:00:00+08:00`)

/**
 * The day may be a number or text, since validateDayOfCycle turns either into a number.
 */
const monthly = (dayOfCycle: number | string, more = {}) => plan({ dayOfCycle, ...more })
const weekly = (dayOfCycle: number | string, more = {}) => plan({ cycle: 'WEEKLY', dayOfCycle, ...more })
const daily = (more = {}) => plan({ cycle: 'DAILY', dayOfCycle: 1, ...more })

// Each row has a name, the plan, today and the due day. The turn of the year is the tricky part:
// 2025-01-02 is a Thursday whose Monday is 2024-12-30, and that Monday already belongs to
// 2025-W01. The other way round, Friday 2021-01-01 still belongs to 2020-W53.
test.each<[string, ScheduledPlan, string, string | undefined]>([
  ['on the very day', monthly(5), '2024-05-05', '2024-05-05'],
  ['later in the month', monthly('5'), '2024-05-20', '2024-05-05'],
  ['not before the day', monthly(5), '2024-05-04', undefined],
  ['on the last day of a short month', monthly(31), '2024-04-30', '2024-04-30'],
  ['on the last day of February', monthly(31), '2023-02-28', '2023-02-28'],
  ['on a leap day', monthly(30), '2024-02-29', '2024-02-29'],
  ['not a day early in a leap year', monthly(30), '2024-02-28', undefined],
  [
    'never for a day before the plan began',
    monthly(5, { start_date: '2024-05-06' }),
    '2024-05-20',
    undefined,
  ],
  ['from the day on which it began', monthly(5, { start_date: '2024-05-05' }), '2024-05-20', '2024-05-05'],
  ['not in a month booked elsewhere', monthly(5, { lastRunMonth: '2024-05' }), '2024-05-20', undefined],
  ['not on a day booked elsewhere', monthly(5, { lastRunDate: '2024-05-05' }), '2024-05-20', undefined],
  ['not on Monday for Wednesday', weekly(3), '2024-05-06', undefined],
  ['on Friday for Wednesday', weekly('3'), '2024-05-10', '2024-05-08'],
  ['on Sunday for Wednesday', weekly(3), '2024-05-12', '2024-05-08'],
  ['on Sunday for Sunday', weekly(7), '2024-05-12', '2024-05-12'],
  ['across the turn of the year', weekly(1), '2025-01-02', '2024-12-30'],
  ['not in a week booked elsewhere', weekly(1, { lastRunWeek: '2025-W01' }), '2025-01-02', undefined],
  ['not in the last week of a long year', weekly(5, { lastRunWeek: '2020-W53' }), '2021-01-02', undefined],
  ['every day', daily(), '2024-05-06', '2024-05-06'],
  ['once a day', daily({ lastRunDate: '2024-05-06' }), '2024-05-06', undefined],
])('due %s', (_, due, today, date) => {
  expect(dueDateOfPlan(due, noon(today))).toBe(date)
})

test('the day begins at midnight of the plan’s time zone', () => {
  const beforeMidnight = new Date('2024-05-04T23:59:59+08:00')
  const midnight = new Date('2024-05-05T00:00:00+08:00')
  expect([beforeMidnight, midnight].map((now) => dueDateOfPlan(monthly(5), now))).toEqual([
    undefined,
    '2024-05-05',
  ])
  // Midnight of 5 May in China is 09:00 on 4 May in Los Angeles, so the 5th has not come there.
  expect(dueDateOfPlan(monthly(5, { timezone: 'America/Los_Angeles' }), midnight)).toBeUndefined()
})

// An empty day becomes 0 and falls below the range. The start date is looked at last, so its row
// needs a due day that has already come: the 5th, seen from the 20th.
test.each<[string, ScheduledPlan]>([
  ['每月日期须为 1–31', monthly(32)],
  ['每月日期须为 1–31', monthly('')],
  ['每周日期须为 1–7', weekly(31)],
  ['计划周期无效', plan({ cycle: 'YEARLY' as 'MONTHLY' })],
  ['请选择真实的日历日期', monthly(5, { start_date: '2024-02-30' })],
])('refuses with %s', (message, broken) => {
  expect(() => dueDateOfPlan(broken, noon('2024-05-20'))).toThrow(message)
})

// The day of the cycle plays no part here. 2024-05-06 is a Monday and 2024-05-12 the Sunday of the
// same week, so both lead to Monday the 13th.
test.each<[ScheduledPlan, string, string]>([
  [monthly(5), '2024-12-31', '2025-01-01'],
  [weekly(3), '2024-05-06', '2024-05-13'],
  [weekly(3), '2024-05-12', '2024-05-13'],
  [daily(), '2024-02-29', '2024-03-01'],
])('the next period of %o after %s begins on %s', (current, today, start) => {
  expect(nextCycleStartDate(current, noon(today))).toBe(start)
})

// A week is named by its Monday: Wednesday 8 May and Sunday 12 May both give 2024-05-06.
test('a period has one name, whichever of its days is due', () => {
  expect(periodKey(monthly(5), '2024-05-05')).toBe('MONTHLY:2024-05')
  expect(periodKey(weekly(3), '2024-05-08')).toBe('WEEKLY:2024-05-06')
  expect(periodKey(weekly(7), '2024-05-12')).toBe('WEEKLY:2024-05-06')
  expect(periodKey(daily(), '2024-05-12')).toBe('DAILY:2024-05-12')
})
