/*
 * Checks the chart periods on their own, then the report built on them, then the analytics route
 * over HTTP. The report test fills a book directly and reads it as a month and as a day. The route
 * test goes through a device, since open-ended ranges are completed only in the route.
 */
import { expect, test } from 'vitest'
import { formatLocalDate } from '@/ledger/calendar'
import { addDays } from '@/ledger/dates'
import { formatMinorUnits } from '@/ledger/money'
import { openJournal } from '../journal/journal'
import { bookWith } from '../testing/book-with'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'
import { periodAround, periodBetween, pointsOf } from './period'
import { readReport } from './report'

// The weeks include a Sunday, which closes its week instead of opening one, and a week that spans
// two years. The last two columns are the number of points and the label of the first.
test.each([
  ['day', '2026-05-14', '2026-05-14', '2026-05-14', 24, '00:00'],
  ['week', '2026-05-17', '2026-05-11', '2026-05-17', 7, '05-11'],
  ['week', '2027-01-01', '2026-12-28', '2027-01-03', 7, '12-28'],
  ['month', '2028-02-29', '2028-02-01', '2028-02-29', 29, '02-01'],
  ['year', '2026-05-14', '2026-01-01', '2026-12-31', 12, '1月'],
] as const)('the %s around %s goes from %s to %s', (kind, date, first, last, points, label) => {
  const period = periodAround(kind, date)
  expect(period).toMatchObject({ first, last })
  expect(pointsOf(period)).toHaveLength(points)
  expect(pointsOf(period)[0]!.date_label).toBe(label)
})

test('a long range is told apart by months', () => {
  // One day of January, 28 of February, 31 of March and 2 of April make 62, the most that are
  // still shown as days.
  expect(pointsOf(periodBetween('2026-01-31', '2026-04-02'))).toHaveLength(62)
  expect(pointsOf(periodBetween('2025-12-31', '2026-04-02')).map(({ date_label }) => date_label)).toEqual([
    '2025-12',
    '2026-01',
    '2026-02',
    '2026-03',
    '2026-04',
  ])
  expect(() => periodBetween('2026-02-01', '2026-01-01')).toThrow('开始日期不能晚于结束日期')
})

// In minor units the expenses of May are 100 + 500 + 300 + 100 = 1000. The income, the initial
// record and the one in June must stay out. Three days have begun by 3 May, so the average is 1000
// / 3, rounded to 333.
test.each([
  ['CNY', 10, 3.33, 1],
  ['JPY', 1000, 333, 100],
  ['KWD', 1, 0.333, 0.1],
])('shares, average and trend in %s', async (currency, total, average, least) => {
  const written = (minor: number) => formatMinorUnits(minor, currency)
  const { database, book } = bookWith(currency, [
    ['2026-05-01', '餐饮', written(100)],
    ['2026-05-01', '购物', written(500)],
    ['2026-05-03', '餐饮', written(300)],
    ['2026-05-03', '', written(100), '', { trans_time: '08:30' }],
    ['2026-05-03', '工资', `+${written(900)}`],
    ['2026-05-03', '', written(900), '', { is_initial: 1 }],
    ['2026-06-01', '餐饮', written(900)],
  ])
  const journal = openJournal(database, book)
  const gone = journal.listLive('category').find(({ name }) => name === '购物')!
  // Deleted only after its records were booked: the ranking below must still show its name.
  journal.write('category', 'DELETE', gone)

  const today = '2026-05-03'
  const report = await readReport(database, book, 'EXPENSE', periodAround('month', today), today)
  expect([report.total_amount, report.avg_amount]).toEqual([total, average])
  expect(report.ranking.map(({ category_name, percentage }) => [category_name, percentage])).toEqual([
    ['购物', 50],
    ['餐饮', 40],
    ['未分类', 10],
  ])
  expect(report.ranking[2]!.total_amount).toBe(least)
  // 600 on the first day, nothing on the second, 400 on the third. Days without records keep their
  // point, with 0.
  expect(report.trend.slice(0, 3).map(({ amount }) => amount)).toEqual([
    (total * 6) / 10,
    0,
    (total * 4) / 10,
  ])
  expect(report.trend).toHaveLength(31)

  // Of the 400 on this day, 300 carry no time and fall to 00:00, while the 100 booked at 08:30
  // belong to 08:00.
  const { trend } = await readReport(database, book, 'EXPENSE', periodAround('day', today), today)
  const spent = trend.filter((hour) => hour.amount).map((hour) => [hour.date_label, hour.amount])
  expect(spent).toEqual([
    ['00:00', (total * 3) / 10],
    ['08:00', least],
  ])
})

test('a range reaches as far as the records where a day is missing', async () => {
  const person = await (await startHousehold()).register()
  const device = await openDevice(person)
  // One record long past, one today and one still ahead, so that each open end has something to
  // reach for.
  const days = [-400, 0, 40].map((distance) => addDays(formatLocalDate(), distance))
  const record = (trans_date: string) => device.record({ amount_minor: 100, trans_date })
  await device.push(...days.map((day) => device.event('transaction', 'CREATE', record(day))))
  const totalOf = async (range: string) =>
    (await person.get(`/api/analytics?book_id=${device.bookId}&period=custom&${range}`)).body.total_amount
  // Each record adds 1 to the total. An open end reaches the record 40 days ahead, and an open
  // start the one 400 days back. A start after the last record, or an end before the first, makes
  // a range of that one day, which gives 0 and not a failure.
  expect([
    await totalOf(`start_date=${days[1]}`),
    await totalOf(`start_date=${days[2]}`),
    await totalOf(`start_date=${addDays(days[2]!, 1)}`),
    await totalOf(`end_date=${days[1]}`),
    await totalOf(`end_date=${addDays(days[0]!, -1)}`),
  ]).toEqual([2, 1, 0, 2, 0])
})
