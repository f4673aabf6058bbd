import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { bookWith, type Line } from '../testing/book-with'
import { readInsights } from './insights'

const TODAY = '2027-05-10'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${TODAY}T12:00:00+08:00`) }))
afterEach(() => void vi.useRealTimers())

const insightsOf = (currency: string, ...lines: Line[]) => {
  const { database, book } = bookWith(currency, lines)
  return readInsights(database, book, TODAY)
}

const NOW: Line[] = [
  ['2027-05-02', '餐饮', '200'],
  ['2027-05-10', '交通', '110'],
  ['2027-05-03', '工资', '+5000'],
  // Not spent yet, and not spent at all.
  ['2027-05-28', '购物', '400'],
  ['2027-05-04', '', '700', '', { type: 'TRANSFER', business_kind: 'TRANSFER_OUT' }],
]

test('without a month before it, the month goes on as it began', async () => {
  expect(await insightsOf('CNY', ...NOW)).toMatchObject({
    spending_velocity_daily: 31,
    projected_month_total: 961,
    items: [
      { kind: 'CASH_FLOW', body: '本月至今收入 ¥5,000.00，支出 ¥310.00，结余 ¥4,690.00。' },
      { kind: 'CATEGORY_SPENDING', body: '「餐饮」花得最多：1 笔共 ¥200.00，占支出的 64.5%。' },
    ],
  })
})

test('the rest of the month costs what it usually does', async () => {
  const former: Line[] = [
    // Nobody used the book in March.
    ['2027-02-05', '住房', '3000'],
    ['2027-02-11', '餐饮', '400'],
    ['2027-04-10', '住房', '3000'],
    ['2027-04-30', '餐饮', '600'],
  ]
  const { items, ...totals } = await insightsOf('CNY', ...NOW, ...former)
  expect(totals).toMatchObject({ projected_month_total: 310 + 500, usual_month_total: 3500 })
  expect(items[0]).toMatchObject({
    kind: 'SPENDING_CHANGE',
    body: '本月至今支出 ¥310.00，比上月同期少 ¥2,690.00。',
    metrics: { metric: 'expense_total', current_minor: 31000 },
  })
})

test('what is dated ahead will be spent, also where the rest usually costs less', async () => {
  const ahead: Line[] = [
    ['2027-04-01', '餐饮', '5'],
    ['2027-05-30', '住房', '3000'],
  ]
  const { projected_month_total } = await insightsOf('CNY', ...NOW, ...ahead)
  expect(projected_month_total).toBe(310 + 3400)
})

test('a book that began at the end of last month tells nothing of its rest', async () => {
  const { projected_month_total } = await insightsOf('CNY', ...NOW, ['2027-04-28', '餐饮', '5'])
  expect(projected_month_total).toBe(961)
})

test('before the first record of a month, the last one that has some is shown', async () => {
  expect(
    await insightsOf('JPY', ['2027-05-28', '购物', '9999'], ['2027-02-03', '餐饮', '2800']),
  ).toMatchObject({
    spending_velocity_daily: 100,
    projected_month_total: 2800,
    is_fallback: true,
    fallback_note: '本月还没有记录，这里是2027年2月的收支',
  })
  expect(await insightsOf('CNY')).toEqual({ items: [] })
})
