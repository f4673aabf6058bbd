import { expect, test, vi } from 'vitest'
import { moneyText } from '@/ledger/money-text'
import type { MonthSummaryRow } from '@/link/records/month-views'
import { monthBars, shortAmount } from './month-bars'
import { reckonReport } from './report-figures'
import { readPeriod } from './report-period'
import { billOf } from './test-bill'

const MAY = readPeriod('2025-05', 'MONTH')
const reckon = (texts: string[], formerTexts: string[] = [], period = MAY) =>
  reckonReport(period, billOf(texts), billOf(formerTexts), [])

test.each([
  ['2025-01', 'MONTH', { previous: '2024-12', name: '1月', slots: 31 }],
  ['2024-02', 'MONTH', { previous: '2024-01', name: '2月', slots: 29 }],
  ['2025', 'YEAR', { previous: '2024', name: '2025年', slots: 12 }],
] as const)('the report of %s', (yearMonth, mode, period) => {
  expect(readPeriod(yearMonth, mode)).toMatchObject({ current: yearMonth, ...period })
})

test('expenses are shared out by category, and compared with the period before', () => {
  const { shares, largest, changes, incomeCategories } = reckon(
    ['05-01 餐饮 0.1', '05-02 餐饮 0.2', '05-02 住房 600', '05-03 交通 299.7', '05-09 工资 +8000'],
    ['04-01 住房 599', '04-02 旅行 1200', '04-03 餐饮 50'],
  )
  expect(shares).toEqual([
    { name: '住房', amount: 600, percent: 66.7 },
    { name: '交通', amount: 299.7, percent: 33.3 },
    { name: '餐饮', amount: 0.3, percent: 0 },
  ])
  expect(largest.map(({ amount }) => amount)).toEqual(['600', '299.7', '0.2'])
  // Rent rose by no more than 1.
  expect(changes).toEqual([
    { name: '旅行', delta: -1200 },
    { name: '交通', delta: 299.7 },
    { name: '餐饮', delta: -49.7 },
  ])
  expect(incomeCategories).toBe(1)
})

test('a share in the middle is rounded up, as in the charts', () => {
  const { shares } = reckon(['05-01 住房 19.79', '05-02 餐饮 0.21'])
  expect(shares.map(({ percent }) => percent)).toEqual([99, 1.1])
})

test('sums keep all digits of a currency with three', () => {
  const bill = billOf(['05-01 餐饮 0.001', '05-01 餐饮 0.002'], { currency: 'KWD' })
  const { shares, curve } = reckonReport(MAY, bill, billOf([]), [])
  expect([shares[0]!.amount, curve.totalSpent]).toEqual([0.003, 0.003])
})

test('the curve of a month has a point for each day, and its peak is the first of equal days', () => {
  const { curve } = reckon(['05-01 餐饮 60', '05-16 餐饮 120', '05-31 餐饮 120', '05-31 工资 +9'])
  expect(curve.points).toHaveLength(31)
  expect(curve.points[0]).toEqual({ x: 12, y: 38, xPercent: 3.5, amount: 60, label: '5月1日' })
  expect(curve.peakPoint).toEqual({ x: 170, y: 14, xPercent: 50, amount: 120, label: '5月16日' })
  expect(curve.points.at(-1)).toMatchObject({ x: 328, y: 14 })
  expect(curve).toMatchObject({ maxSpent: 120, totalSpent: 300, avgSpent: 9.6774193548 })
  expect(curve.pathD).toMatch(/^M 12\.0 38\.0 C /)
  expect(curve.areaD).toMatch(/ L 328\.0 62 L 12\.0 62 Z$/)
})

test.each([
  [MAY, 10, 310],
  [readPeriod('2025', 'YEAR'), 62, 310],
])(
  'the average of a period that runs is that of its days or months so far',
  (period, avgSpent, totalSpent) => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2025-05-10T12:00:00+08:00') })
    const { curve } = reckon(['05-01 餐饮 40', '05-10 餐饮 60', '05-28 住房 210'], [], period)
    vi.useRealTimers()
    expect(curve).toMatchObject({ avgSpent, totalSpent })
  },
)

test('half a cent a day is rounded up, as in the charts', () => {
  const { curve } = reckon(['04-01 餐饮 2.55'], [], readPeriod('2025-04', 'MONTH'))
  expect(moneyText(curve.avgSpent)).toBe('0.09')
})

test('without expenses the curve lies flat', () => {
  const { curve, badges, shares } = reckon(['05-01 工资 +100'])
  expect(curve.points.every(({ y }) => y === 62)).toBe(true)
  expect(curve.peakPoint.label).toBe('5月1日')
  expect([badges, shares]).toEqual([[], []])
})

test('the curve of a year has a point for each month', () => {
  const { curve } = reckon(['03-31 餐饮 5', '12-01 餐饮 7'], [], readPeriod('2025', 'YEAR'))
  expect(curve.points.filter(({ amount }) => amount).map(({ label }) => label)).toEqual(['3月', '12月'])
})

const times = (count: number, text: string) => Array.from({ length: count }, () => text)

test.each([
  ['MONTH', ['05-01 餐饮 30', '05-01 住房 70'], ['干饭达人', '月光族预警', '居家理财师']],
  ['MONTH', ['05-01 餐饮 29', '05-01 旅行 71', '05-01 工资 +100'], []],
  ['MONTH', [...times(5, '05-01 咖啡 1'), '05-01 工资 +100'], ['咖啡星人', '月光终结者']],
  [
    'YEAR',
    [...times(59, '05-01 咖啡 1'), '05-01 工资 +100'],
    ['月光终结者', '年度存钱特种兵', '自律理财大师'],
  ],
  ['MONTH', [...times(3, '05-01 购物 5'), '05-01 旅行 85'], ['月光族预警', '剁手小能手']],
  ['MONTH', [...times(3, '05-01 购物 4'), '05-01 旅行 88'], ['月光族预警']],
  [
    'MONTH',
    [
      '05-01 餐饮 30',
      '05-01 交通 30',
      ...times(2, '05-01 健身 1'),
      ...times(2, '05-01 学习 1'),
      ...times(3, '05-01 电影 1'),
    ],
    ['干饭达人', '月光族预警', '出行达人', '健康先锋', '知识投资者'],
  ],
] as const)('the badges of a %s, case %#', (mode, texts, labels) => {
  const { badges } = reckon([...texts], [], readPeriod('2025', mode))
  expect(badges.map(({ label }) => label)).toEqual(labels)
})

const month = (year_month: string, month_expense: number) =>
  ({ year_month, month_expense }) as MonthSummaryRow

test.each([
  ['2025-05', ['12月', '1月', '2月', '3月', '4月', '5月'], [5]],
  ['2024', ['11月', '12月'], []],
  ['2019-01', ['3月', '4月', '5月', '6月', '7月', '8月'], []],
])('the bars beside %s', (period, labels, current) => {
  const months = [8, 7, 6, 5, 4, 3, 2, 1].map((number) => month(`2025-0${number}`, number * 100))
  const bars = monthBars([...months, month('2024-12', 50), month('2024-11', 9)], period)
  expect(bars.map(({ month_label }) => month_label)).toEqual(labels)
  expect(bars.flatMap(({ isCurrent }, index) => (isCurrent ? [index] : []))).toEqual(current)
  expect(Math.max(...bars.map(({ heightPercent }) => heightPercent))).toBe(100)
})

test.each([
  [9999.4, '9999'],
  [10_000, '1.0万'],
  [123_456, '12.3万'],
])('%d stands over its bar as %s', (amount, text) => {
  expect(shortAmount(amount)).toBe(text)
})
