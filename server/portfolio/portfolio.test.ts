/*
 * Puts the portfolio routes to the test through the requests of two people, mother and child, who
 * each open a vault in one household. That household and its database last for the whole run, so
 * the tests run in order and share what is stored. Holdings are therefore sold again at the end of
 * a test, since later ones compare the full list and the totals. The expected figures are worked
 * out from units, cost and entered value alone, as no quotes are stored here.
 */
import { expect, test } from 'vitest'
import type { HoldingFields, PortfolioHolding, PortfolioSummary } from '@/protocol/vault'
import { startHousehold, type Person } from '../testing/household'
import { invite, join } from '../testing/join-book'

const household = await startHousehold()
const mother = await openVault(await household.register())
const child = await openVault(await household.register())

/** Someone whose vault is open, and what they can do in it. */
async function openVault(person: Person) {
  // The token that comes back with the PIN must go along as a header with each portfolio request,
  // or the vault counts as locked.
  const { body } = await person.post('/api/v1/portfolio/vault/set-pin', { pin: '1234' })
  const open = { 'x-vault-token': body.vault_token }
  // Without a book named, a request goes to the person's own one.
  const at = (path: string, book = person.bookId) => `/api/v1/portfolio/${path}?book_id=${book}`
  return {
    ...person,
    summary: async (book?: string): Promise<PortfolioSummary> =>
      (await person.get(at('summary', book), open)).body,
    buy: (fields: HoldingFields, key = '', book?: string) =>
      person.post(at('holdings', book), fields, { ...open, 'idempotency-key': key }),
    change: (id: string, fields: HoldingFields) => person.put(at(`holdings/${id}`), fields, open),
    topUp: (id: string, amount: unknown, key = '') =>
      person.post(at(`holdings/${id}/topup`), { amount }, { ...open, 'idempotency-key': key }),
    redeem: (id: string, redeem_units: unknown) =>
      person.post(at(`holdings/${id}/redeem`), { redeem_units }, open),
    sell: (id: string) => person.delete(at(`holdings/${id}`), open),
  }
}

const FUND = { symbol: '501206', name: '创新未来', asset_class: 'FUND' } as const
const WEALTH = { symbol: '8198', name: '天天盈', asset_class: 'WEALTH' } as const

test.each<[string, HoldingFields, Partial<PortfolioHolding>]>([
  [
    'a fund is worth what it cost until somebody says otherwise',
    { ...FUND, holding_units: 12_000, cost_price: '1.346' },
    { market_value: 16_152, total_cost: 16_152, cost_price: 1.346, current_nav: 1.346, total_pnl: 0 },
  ],
  [
    'then it goes by its value, and the change counts today',
    { ...FUND, holding_units: 12_000, cost_price: 1.346, current_nav: 1.258, daily_pnl_rate: -0.52 },
    { market_value: 15_096, total_pnl: -1056, total_pnl_rate: -6.54, daily_pnl: -78.91 },
  ],
  [
    'the total cost counts before the price',
    { ...WEALTH, holding_units: 25_516.97, cost_price: 1, total_cost: 25_379.6 },
    {
      market_value: 25_516.97,
      total_cost: 25_379.6,
      cost_price: 0.994617,
      current_nav: 1,
      total_pnl: 137.37,
    },
  ],
  [
    'empty fields are absent',
    { ...WEALTH, holding_units: '0.1', cost_price: '', total_cost: '0.1', issuer: '', seven_day_apy: '' },
    { market_value: 0.1, cost_price: 1 },
  ],
  [
    'a third of a cent is not lost',
    { ...FUND, holding_units: '0.33333333', cost_price: '3' },
    { holding_units: 0.33333333, total_cost: 1, market_value: 1 },
  ],
])('%s', async (_, fields, expected) => {
  const { status, body } = await mother.buy(fields)
  expect(status).toBe(200)
  expect(body).toMatchObject({ ...expected, is_offline: true })
  // An undefined field drops out of the JSON reply, so an issuer sent as an empty text must be
  // missing just like one that was not sent.
  expect(body).not.toHaveProperty('issuer')
  expect(body).not.toHaveProperty('yesterday_income')
  // The next case and the later tests count on an empty list.
  await mother.sell(body.id)
})

// The second case gives neither a price nor a total cost, so nothing says what the units cost. In
// the fifth each number is valid by itself, and only their product of 8.1e19 is too large.
test.each([
  [{ ...FUND, holding_units: 0, cost_price: 1 }, '持仓份额与成本单价必须大于 0'],
  [{ ...FUND, holding_units: 5 }, '持仓份额与成本单价必须大于 0'],
  [{ ...FUND, holding_units: 5, cost_price: -1 }, '持仓份额与成本单价必须大于 0'],
  [{ ...FUND, holding_units: '1,000', cost_price: 1 }, '请填写有效的数字'],
  [{ ...FUND, holding_units: 9e9, cost_price: 9e9 }, '金额超出可以核算的范围'],
  [{ ...FUND, name: ' ', holding_units: 5, cost_price: 1 }, '请完整填写标的代码、名称与资产类别'],
  [{ ...FUND, holding_units: 5, cost_price: 1, first_purchase_date: '2026-02-30' }, '请选择真实的日历日期'],
])('%j is refused', async (fields, detail) => {
  expect(await mother.buy(fields)).toMatchObject({ status: 422, body: { detail } })
})

test('a purchase adds to the cost, a redemption takes its part of it, to the cent', async () => {
  const { id } = (await mother.buy({ ...FUND, holding_units: 300, cost_price: 1, current_nav: 3 })).body
  expect((await mother.topUp(id, '100')).body.holding).toMatchObject({
    holding_units: 333.33333333,
    total_cost: 400,
    market_value: 1000,
    cost_price: 1.2,
  })
  // This is slightly more than the 333.33333333 units held.
  expect((await mother.redeem(id, 333.4)).status).toBe(422)
  expect((await mother.redeem(id, 100)).body.holding).toMatchObject({
    total_cost: 280,
    market_value: 700,
    total_pnl: 420,
  })
  expect((await mother.topUp(id, '0.001')).body.detail).toBe('金额最多支持 2 位小数')
  // Redeeming exactly the rest must leave no fraction of a cent in the cost.
  const { holding } = (await mother.redeem(id, 233.33333333)).body
  expect(holding).toMatchObject({ holding_units: 0, total_cost: 0, market_value: 0, total_pnl: 0 })
  // This goes by the order of the fields in a trade: the first is skipped, then come type, units
  // and amount. For a redemption the amount is what was paid out, 100 × 3 = 300, not the cost of
  // 120.
  const trades = holding.extra_data.trade_records.map((trade: object) => Object.values(trade).slice(1, 4))
  expect(trades).toEqual([
    ['首次申购', 300, 300],
    ['追加申购', 33.33333333, 100],
    ['赎回', 100, 300],
    ['赎回', 233.33333333, 700],
  ])
  // A holding redeemed to nothing is still there and can be topped up again, its cost starting
  // from zero.
  const whole = (await mother.topUp(id, 99_999_999_999)).body.holding
  expect(whole).toMatchObject({ total_cost: 99_999_999_999 })
  expect((await mother.summary()).holdings).toEqual([whole])
  await mother.sell(id)
})

test('what is sent again with its key is booked once', async () => {
  const fund = { ...FUND, holding_units: 10, cost_price: 1 }
  const first = await mother.buy(fund, 'buy')
  expect((await mother.buy(fund, 'buy')).body).toEqual(first.body)
  const { id } = first.body
  // The three go out at the same time with one key. Booked separately, they would bring the cost
  // to 25 instead of 15.
  const replies = await Promise.all([1, 2, 3].map(() => mother.topUp(id, 5, 'more')))
  expect(replies.map(({ body }) => body.holding.total_cost)).toEqual([15, 15, 15])
  // The same key with another amount is a conflict, not a repetition.
  expect((await mother.topUp(id, 6, 'more')).status).toBe(409)
  // Keys count for each person separately, so the child's purchase is a new one.
  const others = (await child.buy(fund, 'buy')).body.id
  expect(others).not.toBe(id)
  await child.sell(others)
  const { holdings } = await mother.summary()
  expect(holdings.map(({ total_cost }) => total_cost)).toEqual([15])
  await mother.sell(id)
})

test('everything is summed up, for one person and one book', async () => {
  await mother.buy({ ...WEALTH, holding_units: '75', total_cost: '70' })
  await mother.buy({ ...FUND, holding_units: 10, cost_price: 3, current_nav: 2.5, daily_pnl_rate: 25 })
  expect(await mother.summary()).toMatchObject({
    total_valuation: 100,
    daily_pnl: 5,
    daily_pnl_rate: 5.26,
    total_pnl: 0,
    holdings_count: 2,
    distribution: [
      { asset_class: 'WEALTH', name: '银行理财', ratio_percent: 75 },
      { asset_class: 'FUND', name: '公募基金', ratio_percent: 25 },
    ],
  })
  const other = (await mother.post('/api/books', { name: '东京', currency: 'JPY' })).body.id
  const empty = { total_valuation: 0, holdings_count: 0, holdings: [], distribution: [] }
  expect(await mother.summary(other)).toMatchObject(empty)
  expect(await child.summary()).toMatchObject(empty)
  // The person is a member of the book, but sends no vault token.
  const reply = await mother.get(`/api/v1/portfolio/summary?book_id=${mother.bookId}`)
  expect([reply.status, reply.body.detail]).toEqual([423, '金库已锁定，请输入 PIN 解锁'])
})

test('whoever leaves a book takes along what they have invested there', async () => {
  await join(child, await invite(mother))
  await child.buy({ ...FUND, holding_units: 10, cost_price: 3 }, '', mother.bookId)
  // Read after the child's purchase in the same book, so that the comparison at the end shows that
  // leaving changes nothing for the mother.
  const hers = await mother.summary()
  // Until the child leaves, the purchase belongs to the mother's book and is missing from the
  // child's own.
  expect(await child.summary()).toMatchObject({ holdings_count: 0 })
  await child.delete(`/api/books/${mother.bookId}/members/${child.user.id}`)
  expect(await child.summary()).toMatchObject({ holdings_count: 1, total_valuation: 30 })
  expect(await mother.summary()).toEqual(hers)
})
