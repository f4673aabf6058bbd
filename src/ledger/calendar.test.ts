import { afterEach, expect, test, vi } from 'vitest'
import {
  chinaDateParts,
  chinaToday,
  deviceDate,
  deviceTime,
  formatChinaTime,
  formatLocalDate,
  formatLocalMonth,
  validateDate,
  weekdayName,
} from './calendar'

afterEach(() => void vi.useRealTimers())

const at = (instant: string) => vi.useFakeTimers({ now: new Date(instant) })

test('a day begins at midnight in UTC+8, wherever the device is', () => {
  at('2024-01-31T16:30:05Z')
  expect([formatLocalDate(), formatLocalMonth(), formatChinaTime()]).toEqual([
    '2024-02-01',
    '2024-02',
    '00:30:05',
  ])
  expect(chinaToday()).toEqual({ year: 2024, month: 2, day: 1 })
  expect(weekdayName(Date.now())).toBe('星期四')
})

test.each([
  ['2024-01-31 10:00', '2024-01-31'],
  ['2024-01-31T23:59:59.9', '2024-01-31'],
  ['2024-01-31T23:59:59Z', '2024-02-01'],
  [' 2024-13-01 ', '2024-13-01'],
  ['2024-05', '2024-05-01'],
  [Date.UTC(2024, 0, 31, 16), '2024-02-01'],
  ['next week', '2030-01-01'],
  [NaN, '2030-01-01'],
  [' ', '2030-01-01'],
])('%s falls on %s', (moment, day) => {
  at('2030-01-01T00:00:00Z')
  expect(formatLocalDate(moment)).toBe(day)
})

test('impossible days mean now', () => {
  at('2030-01-01T00:00:00Z')
  for (const text of ['2024-13-01', '2023-02-30']) expect(chinaDateParts(text)).toMatchObject({ year: 2030 })
})

test('tells the parts of a moment', () => {
  expect(chinaDateParts('2024-02-29 23:05:09')).toEqual({
    year: 2024,
    month: 2,
    day: 29,
    hours: 23,
    minutes: 5,
    seconds: 9,
    weekday: 4,
    daysInMonth: 29,
  })
})

test('keeps a month and a time that are already written', () => {
  expect(formatLocalMonth('2024-05-06T01:02')).toBe('2024-05')
  expect([formatChinaTime('08:30'), formatChinaTime('08:30:15')]).toEqual(['08:30:00', '08:30:15'])
})

test('names a weekday, or makes the fallback look alike', () => {
  expect(weekdayName('2024-02-04')).toBe('星期日')
  expect([weekdayName('', '周五'), weekdayName(null)]).toEqual(['星期五', ''])
})

test.each(['2024-02-29', '0001-01-01', '9999-12-31'])('%s is a day', (text) => {
  expect(validateDate(text)).toBe(text)
})

test.each([
  ['2023-02-29', '请选择真实的日历日期'],
  ['2024-04-31', '请选择真实的日历日期'],
  ['0000-01-01', '请选择有效日期'],
  ['2024-1-01', '请选择有效日期'],
  [20240101, '请选择有效日期'],
])('%s is no day: %s', (text, message) => {
  expect(() => validateDate(text)).toThrow(message)
})

test('the device goes by its own clock', () => {
  const moment = new Date(2024, 0, 5, 7, 8, 9)
  expect([deviceDate(moment), deviceTime(moment)]).toEqual(['2024-01-05', '07:08:09'])
})
