import { expect, test } from 'vitest'
import { computeBudgetSummary } from '@/ledger/budgets/budget-engine'
import { chinaToday, formatLocalDate } from '@/ledger/calendar'
import { downloadCheckpoint, NOTHING_LOCAL } from '../testing/checkpoint'
import { openDevice, type Device } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const person = await household.register()

const { year, month } = chinaToday()
const thisMonth = { period_type: 'MONTH', year, month }

async function openBook(currency: string) {
  const { body } = await person.post('/api/books', { name: currency, currency })
  const device = await openDevice(person, body.id, currency)
  const query = `book_id=${device.bookId}`
  const categories = (await person.get(`/api/categories?${query}`)).body
  const [food, shopping, groceries] = categories.filter(({ type }: any) => type === 'EXPENSE')
  return { device, query, food, shopping, groceries }
}

const spend = (device: Device, amount_minor: number, fields = {}) =>
  device.push(
    device.event(
      'transaction',
      'CREATE',
      device.record({ amount_minor, trans_date: formatLocalDate(), ...fields }),
    ),
  )

test.each(['CNY', 'JPY', 'KWD'])(
  'in %s the server and a device come to the same budget',
  async (currency) => {
    const { device, query, food, shopping } = await openBook(currency)
    await person.post(`/api/budgets/set?${query}`, { ...thisMonth, category_id: null, amount: '5000' })
    await person.post(`/api/budgets/set?${query}`, { ...thisMonth, category_id: food.id, amount: 30 })
    await person.post(`/api/budgets/adjust?${query}`, {
      ...thisMonth,
      category_id: food.id,
      delta: '7',
      reason: '聚会',
    })
    await spend(device, 123457, { category_id: food.id })
    await spend(device, 999, { category_id: shopping.id })
    await spend(device, 1, { category_id: null })
    await spend(device, 5000, { is_initial: 1 })
    await spend(device, 7000, { type: 'INCOME' })
    await spend(device, 8000, { trans_date: '2020-01-01' })

    const checkpoint = await downloadCheckpoint(person, device)
    for (const period of ['MONTH', 'YEAR'] as const) {
      const path = `/api/budgets/summary?${query}&period_type=${period}&year=${year}`
      const { body } = await person.get(period === 'MONTH' ? `${path}&month=${month}` : path)
      const local = computeBudgetSummary(checkpoint, NOTHING_LOCAL, period, year, month)
      expect(body).toEqual({ ...JSON.parse(JSON.stringify(local)), coverage: body.coverage })
      expect(body).toMatchObject({ period_type: period, year, observed_seq: checkpoint.seq })
    }
  },
)

test('a budget is set as often as one likes and topped up each time', async () => {
  const { device, query, food } = await openBook('CNY')
  const scope = { ...thisMonth, category_id: food.id }
  const summary = async () =>
    (await person.get(`/api/budgets/summary?${query}&period_type=MONTH&year=${year}&month=${month}`)).body

  const since = await device.latestSeq()
  const replies = [
    await person.post(`/api/budgets/set?${query}`, { ...scope, amount: '100.00' }),
    await person.post(`/api/budgets/set?${query}`, { ...scope, amount: '200.00' }),
    await person.post(`/api/budgets/adjust?${query}`, { ...scope, delta: '10.00', reason: '火锅聚会' }),
    await person.post(`/api/budgets/adjust?${query}`, { ...scope, delta: '10.00' }),
  ]
  expect(replies.map(({ body }) => body.observed_seq - since)).toEqual([1, 2, 3, 4])
  expect((await device.pull(since)).map(({ entity_type, action }) => [entity_type, action])).toEqual([
    ['budget', 'CREATE'],
    ['budget', 'UPDATE'],
    ['budget', 'UPDATE'],
    ['budget', 'UPDATE'],
  ])
  const [budget] = (await summary()).categories
  expect(budget).toMatchObject({ budget_amount: 200, adjusted_amount: 20, total_budget: 220 })
  expect(budget.adjustments.map(({ reason }: any) => reason)).toContain('火锅聚会')
  // Each later change would store it again.
  expect(JSON.stringify(await device.pull(since))).not.toContain('火锅聚会')

  await person.delete(`/api/budgets/adjustments/${budget.adjustments[0].id}?${query}`)
  expect((await summary()).categories[0]).toMatchObject({ adjusted_amount: 10 })
  const base = { name: '餐饮', icon_key: 'food', sort_order: 1 }
  const deletion = device.event('category', 'DELETE', { id: food.id, base })
  expect((await device.push(deletion)).codes).toEqual(['IN_USE'])

  for (let time = 0; time < 2; time += 1) {
    const { status, body } = await person.delete(`/api/budgets/${budget.budget_id}?${query}`)
    expect([status, body.observed_seq]).toEqual([200, since + 7])
  }
  expect((await summary()).categories).toEqual([])
})

test('budgets and categories keep their order when one of them is changed', async () => {
  const { device, query, food, shopping, groceries } = await openBook('CNY')
  const set = (category: { id: string }, amount: string) =>
    person.post(`/api/budgets/set?${query}`, { ...thisMonth, category_id: category.id, amount })
  const names = async () => {
    const path = `/api/budgets/summary?${query}&period_type=MONTH&year=${year}&month=${month}`
    const { categories, available_categories } = (await person.get(path)).body
    return [...categories.map((each: any) => each.category_name), available_categories[0].name]
  }
  await set(shopping, '100')
  await set(food, '100')
  const before = await names()
  expect(before).toEqual([food.name, shopping.name, groceries.name])

  await set(food, '200')
  const restyling = { id: groceries.id, data: { icon_key: 'gift' }, base: { icon_key: groceries.icon_key } }
  expect((await device.push(device.event('category', 'UPDATE', restyling))).codes).toEqual([])
  expect(await names()).toEqual(before)
})

test('a proposal is taken over whole or not at all', async () => {
  const { query, food, shopping } = await openBook('CNY')
  const proposal = { ...thisMonth, overall_amount: 3000, categories: [{ category_id: food.id, amount: 800 }] }
  const apply = (body: object) => person.post(`/api/budgets/ai-apply?${query}`, body)
  const summary = async () =>
    (await person.get(`/api/budgets/summary?${query}&period_type=MONTH&year=${year}&month=${month}`)).body

  await apply(proposal)
  const broken = [
    { category_id: shopping.id, amount: 1 },
    { category_id: 'nothing', amount: 1 },
  ]
  expect((await apply({ ...proposal, overall_amount: 1, categories: broken })).status).toBe(422)
  const { overall_total_budget, categories } = await summary()
  expect([overall_total_budget, categories.length, categories[0].budget_amount]).toEqual([3000, 1, 800])
})

test.each([
  ['no period', {}],
  ['a month that does not exist', { ...thisMonth, month: 13 }],
  ['no word of which month', { ...thisMonth, month: null }],
  ['an amount below zero', { ...thisMonth, amount: '-1' }],
  ['more decimals than the currency has', { ...thisMonth, amount: '1.001' }],
  ['an amount in letters', { ...thisMonth, amount: 'much' }],
])('a budget with %s is refused', async (_, body) => {
  const reply = await person.post(`/api/budgets/set?book_id=${person.bookId}`, { amount: '1', ...body })
  expect(reply.status).toBe(422)
  expect(reply.body.detail).toMatch(/[一-龥]/)
})
