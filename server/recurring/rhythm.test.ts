import { expect, test } from 'vitest'
import { dueAfterCharge, findRhythm } from './rhythm'

const days = (text: string) => text.split(' ').map((day) => `20${day}`)

test.each([
  ['three months', '27-03-05 27-04-05 27-05-05', 'MONTHLY 2027-06-05'],
  ['the end of the month', '27-01-31 27-02-28 27-03-31 27-04-30', 'MONTHLY 2027-05-31'],
  ['a late charge', '27-01-05 27-02-05 27-03-09 27-04-05 27-05-05', 'MONTHLY 2027-06-05'],
  ['a charge far too late', '27-01-05 27-02-05 27-03-17 27-04-05 27-05-05', 'MONTHLY 2027-06-05'],
  ['a late one at the end', '27-02-05 27-03-05 27-04-05 27-05-09', 'MONTHLY 2027-06-05'],
  ['a missed charge', '27-01-05 27-02-05 27-04-05 27-05-05', 'MONTHLY 2027-06-05'],
  ['the last one missed', '27-02-05 27-03-05 27-04-05', 'MONTHLY 2027-05-05'],
  ['one too many', '27-02-05 27-03-05 27-04-05 27-04-20 27-05-05', 'MONTHLY 2027-06-05'],
  ['a pause of half a year', '26-08-05 26-09-05 27-03-20 27-04-20 27-05-20', 'MONTHLY 2027-06-20'],
  ['weeks', '27-05-01 27-05-08 27-05-16 27-05-22', 'WEEKLY 2027-05-29'],
  ['two weeks', '27-04-10 27-04-24 27-05-08', 'BIWEEKLY 2027-05-22'],
  ['quarters', '26-08-15 26-11-15 27-02-18 27-05-15', 'QUARTERLY 2027-08-15'],
  ['half years', '26-04-01 26-10-01 27-04-03', 'SEMIANNUAL 2027-10-01'],
  ['two years', '26-03-08 27-03-10', 'YEARLY 2028-03-10'],
  [
    'each day of a week',
    '27-05-17 27-05-18 27-05-19 27-05-20 27-05-21 27-05-22 27-05-23',
    'DAILY 2027-05-24',
  ],
  ['workdays', '27-05-13 27-05-14 27-05-17 27-05-18 27-05-19 27-05-20 27-05-21 27-05-24'],
  ['two months', '27-04-05 27-05-05'],
  ['no rhythm', '27-02-03 27-02-28 27-03-09 27-04-22 27-05-05'],
  ['what ended in winter', '26-10-05 26-11-05 26-12-05 27-01-05'],
])('%s', (_, charged, rhythm = '') => {
  const { cadence, due } = findRhythm(days(charged), '2027-05-24') ?? {}
  expect([cadence, due].join(' ').trim()).toBe(rhythm)
})

test.each([
  ['2027-05-05', '2027-06-05'],
  ['2027-05-01', '2027-06-05'],
  ['2027-05-14', '2027-06-05'],
  ['2027-07-04', '2027-08-05'],
])('after a charge on %s, the next one is due on %s', (day, next) => {
  expect(dueAfterCharge(day, '2027-05-05', 'MONTHLY')).toBe(next)
})
