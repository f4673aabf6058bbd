import { expect, test } from 'vitest'
import { formatLocalMonth } from '@/ledger/calendar'
import { monthAfter } from '@/ledger/dates'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const person = await household.register()

type Spent = [ago: number, category: string, amount: number, day?: string]

/** Records are `[months ago, category, amount in the smallest unit]`; an income has no category, and 杂项 none of the book's. */
async function openBook(currency: string, records: Spent[]) {
  const { body } = await person.post('/api/books', { name: currency, currency })
  const device = await openDevice(person, body.id, currency)
  const categories: { id: string; name: string }[] = (await person.get(`/api/categories?book_id=${body.id}`))
    .body
  await device.push(
    ...records.map(([ago, name, amount_minor, day = '01']) =>
      device.event(
        'transaction',
        'CREATE',
        device.record({
          amount_minor,
          type: name ? 'EXPENSE' : 'INCOME',
          category_id: categories.find((category) => category.name === name)?.id,
          trans_date: `${monthAfter(formatLocalMonth(), -ago)}-${day}`,
        }),
      ),
    ),
  )
  return async (strategy: string, period: object = { period_type: 'MONTH', year: 2037, month: 5 }) => {
    const wishes = { ...period, strategy }
    const reply = await person.post(`/api/budgets/ai-generate?book_id=${body.id}`, wishes)
    const amounts = reply.body.categories?.map((row: any) => [row.category_name, row.suggested_amount])
    return { ...reply, amounts, bookId: body.id }
  }
}

test('a budget follows from the averages of the months that have ended', async () => {
  const ask = await openBook('CNY', [
    // Too long ago, and not ended yet.
    [7, '餐饮', 9_000_000],
    [0, '餐饮', 9_000_000],
    ...[1, 2, 3, 4, 5, 6].map((ago): Spent => [ago, '住房', 260_000]),
    [1, '餐饮', 300_000],
    [2, '餐饮', 300_000],
    [3, '彩票', 2_999],
    [1, '', 3_000_000],
  ])
  const { body, amounts } = await ask('BALANCED')
  expect(amounts).toEqual([
    ['住房', 2600],
    ['餐饮', 1000],
  ])
  expect(body).toMatchObject({
    period_type: 'MONTH',
    month: 5,
    overall_suggested_budget: 3600,
    predicted_monthly_savings: 288,
    financial_health_score: 28,
    categories: [
      { avg_spent: 2600, is_essential: true, rationale: '近 6 个月月均 ¥2,600.00' },
      { avg_spent: 1000, is_essential: false, rationale: '近 6 个月有 2 个月支出，月均 ¥1,000.00' },
    ],
  })
  expect(body.insights.slice(1)).toEqual([
    '「住房」花得最多，占全部支出的 72%',
    '「餐饮」涨得最多，上月比之前的月均多 ¥2,400.00',
  ])

  expect((await ask('AGGRESSIVE')).amounts).toEqual([
    ['住房', 2340],
    ['餐饮', 900],
  ])
  expect((await ask('AGGRESSIVE')).body.predicted_monthly_savings).toBe(360)
  const year = await ask('CONSERVATIVE', { period_type: 'YEAR', year: 2037, month: null })
  expect(year.amounts).toEqual([
    ['住房', 34_320],
    ['餐饮', 13_200],
    ['彩票', 70],
  ])
})

test('what has no category counts, as it does for the budget itself', async () => {
  const ask = await openBook('CNY', [
    [1, '餐饮', 100_000],
    [1, '杂项', 20_000],
    [1, '杂项', 30_000],
  ])
  const { body, amounts } = await ask('BALANCED')
  expect(amounts).toEqual([
    ['餐饮', 1000],
    ['未分类', 500],
  ])
  expect(body.overall_suggested_budget).toBe(1500)
})

test.each([
  ['JPY', 12_345, 12_350, '上月支出 ¥12,345'],
  ['KWD', 123_456, 120, '上月支出 KWD 123.456'],
])('in %s, a single month is enough', async (currency, spent, suggested, rationale) => {
  const ask = await openBook(currency, [[1, '餐饮', spent]])
  const { body } = await ask('BALANCED')
  expect(body.categories).toMatchObject([{ suggested_amount: suggested, rationale, is_essential: true }])
  expect(body.financial_health_score).toBe(0)
})

test.each<[string, Spent[]]>([
  [
    'without expenses',
    [
      [0, '餐饮', 5000],
      [1, '', 5000],
    ],
  ],
  ['in the first month of a book', [[0, '餐饮', 5000]]],
  [
    'in its second month, of which it has seen the end',
    [
      [1, '住房', 153_000, '18'],
      [0, '住房', 450_000],
    ],
  ],
])('%s there is nothing to reckon with', async (_, records) => {
  const ask = await openBook('CNY', records)
  expect(await ask('BALANCED')).toMatchObject({
    status: 422,
    body: { detail: expect.stringContaining('还没有一整个月的支出记录') },
  })
})

const [year, month] = formatLocalMonth().split('-').map(Number)
const PRESENT = { period_type: 'MONTH', year, month }

test('no budget is less than what was spent already or will be due for certain', async () => {
  const ask = await openBook('CNY', [
    [1, '餐饮', 100_000],
    [1, '交通', 20_000],
    [0, '餐饮', 95_001],
    [0, '数码', 320_000],
  ])
  const phone = ['数码', 3200]
  expect((await ask('BALANCED', PRESENT)).amounts).toEqual([['餐饮', 1000], ['交通', 200], phone])
  const { body, amounts, bookId } = await ask('AGGRESSIVE', PRESENT)
  expect(amounts).toEqual([['餐饮', 960], ['交通', 180], phone])
  expect(body.overall_suggested_budget).toBe(4340)
  expect(body.categories[0].rationale).toBe('已支出和到期的共 ¥950.01')

  const next = monthAfter(formatLocalMonth(), 1).split('-').map(Number)
  const rent = { id: 'rent', title: '房租', type: 'EXPENSE', amount: '4500', category: '住房', enabled: true }
  const plans = [
    { ...rent, cycle: 'MONTHLY', dayOfCycle: 31 },
    { ...rent, id: 'off', cycle: 'MONTHLY', dayOfCycle: 1, enabled: false },
    { ...rent, id: 'odd', cycle: 'DAILY', amount: 'much' },
  ]
  await person.put(`/api/preferences/scheduled-plans?book_id=${bookId}`, plans)
  const later = await ask('BALANCED', { period_type: 'MONTH', year: next[0], month: next[1] })
  expect(later.amounts).toContainEqual(['住房', 4500])
})

test('a month that the book has seen only in part does not count', async () => {
  const ask = await openBook('CNY', [
    [3, '餐饮', 30_000, '06'],
    [2, '住房', 520_000, '05'],
    [1, '住房', 520_000, '05'],
  ])
  expect((await ask('BALANCED')).amounts).toEqual([['住房', 5200]])
})
