/*
 * Checks the angles of the clock's hands and the Chinese names of a day.
 */
import { expect, test } from 'vitest'
import { clockHands, namesOfDay } from './clock'

// At 03:30:15 the hour hand stands at 3 × 30 + 30 × 0.5 = 105, the minute hand at 30 × 6 + 15 ×
// 0.1 = 181.5.
test.each([
  ['2027-01-16T03:30:15', { hour: 105, minute: 181.5, second: 90 }],
  ['2027-01-16T12:00:00', { hour: 0, minute: 0, second: 0 }],
  ['2027-01-16T23:59:59', { hour: 359.5, minute: 359.9, second: 354 }],
])('at %s the hands stand at %j', (time, hands) => expect(clockHands(new Date(time))).toEqual(hands))

test('a day has its names', () => {
  expect(namesOfDay('2027-01-03')).toEqual({
    longDate: '2027年1月3日 · 星期日',
    shortDate: '1月3日 周日',
    monthTitle: '2027年1月',
    month: '1月',
  })
})
