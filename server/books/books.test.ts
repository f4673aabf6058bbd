import { expect, test } from 'vitest'
import { PRESET_IDS } from '@/ledger/presets'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const lin = await household.register()

test('a new person has a book in CNY with categories and accounts of its own', async () => {
  const { body: books } = await lin.get('/api/books')
  expect(books).toEqual([
    {
      id: lin.bookId,
      name: '我的账本',
      currency: 'CNY',
      is_default: 1,
      member_count: 1,
      is_shared: false,
      proof: expect.any(String),
      role: 'owner',
      rights: expect.objectContaining({ view: true, add: true, clear: true }),
      transaction_count: 0,
      total_expense: 0,
      creators: [
        { creator_id: lin.user.id, creator_name: `尾号${lin.phone.slice(-4)}`, creator_emoji: '👤' },
      ],
    },
  ])

  const categories = await lin.get(`/api/categories?book_id=${lin.bookId}`)
  const accounts = await lin.get(`/api/accounts?book_id=${lin.bookId}`)
  expect(categories.body).toHaveLength(39)
  expect(categories.body[0]).toMatchObject({
    book_id: lin.bookId,
    name: '餐饮',
    type: 'EXPENSE',
    is_preset: 1,
  })
  expect(accounts.body.map(({ name }: { name: string }) => name)).toEqual(['微信', '支付宝', '现金'])
  expect(accounts.body[0]).toMatchObject({ book_id: lin.bookId, currency: 'CNY', current_balance: 0 })

  const ids: string[] = [...categories.body, ...accounts.body].map(({ id }) => id)
  expect(new Set(ids).size).toBe(42)
  expect(ids.some((id) => PRESET_IDS.has(id))).toBe(false)
  const { latest_seq } = (await lin.get(`/api/sync/delta?book_id=${lin.bookId}`)).body.data
  for (const { headers } of [categories, accounts]) {
    expect(headers.get('x-coinquill-metadata-seq')).toBe(String(latest_seq))
    expect(headers.get('x-coinquill-book-id')).toBe(lin.bookId)
  }
})

test('another book can be opened, in another currency', async () => {
  const { body: book } = await lin.post('/api/books', { name: ' 东京 ', currency: 'JPY' })
  expect(book).toMatchObject({ name: '东京', currency: 'JPY', is_default: 0 })
  const { body: accounts } = await lin.get(`/api/accounts?book_id=${book.id}`)
  expect(accounts[0]).toMatchObject({ currency: 'JPY', initial_balance: '0', initial_balance_minor: 0 })
  expect((await lin.post('/api/books', { name: ' ' })).status).toBe(422)
  expect((await lin.post('/api/books', { name: 'x', currency: 'XYZ' })).status).toBe(422)
})

test('a transfer is one record among those of its book', async () => {
  const person = await household.register()
  const { event, push, record, transfer } = await openDevice(person)
  await push(event('transaction', 'CREATE', record()), event('transaction', 'CREATE', transfer()))
  const described = async () => (await person.get('/api/books')).body[0]
  expect(await described()).toMatchObject({ transaction_count: 2, total_expense: 12.5 })
})

test("another person's book stays closed", async () => {
  const stranger = await household.register()
  expect((await stranger.get('/api/books')).body).toHaveLength(1)
  for (const path of ['categories', 'accounts', 'preferences']) {
    expect((await stranger.get(`/api/${path}?book_id=${lin.bookId}`)).status).toBe(403)
  }
  const write = await stranger.put(`/api/preferences?book_id=${lin.bookId}`, { hide_amount: true })
  expect(write).toMatchObject({ status: 403, body: { detail: '您不是这个账本的成员' } })
})

test('preferences belong to a person and a book, and are changed in part', async () => {
  const path = `/api/preferences?book_id=${lin.bookId}`
  const untouched = { enable_account_selection: true }
  expect((await lin.get(path)).body).toEqual(untouched)
  await lin.put(path, { month_start_day: 15, hidden_account_ids: ['a'] })
  const { body } = await lin.put(path, { hide_amount: true })
  expect(body).toEqual({ ...untouched, month_start_day: 15, hidden_account_ids: ['a'], hide_amount: true })
  expect((await lin.put(path, { hide_amount: false, month_start_day: 40 })).status).toBe(422)
  expect((await lin.put(path, { __proto__: null, constructor: 'x' })).status).toBe(422)
  expect((await lin.get(path)).body).toEqual(body)
})

test('the scheduled plans of a person and a book are kept as one list', async () => {
  const path = `/api/preferences/scheduled-plans?book_id=${lin.bookId}`
  const plans = [{ id: 'rent', title: '房租', amount: '3500.00', cycle: 'MONTHLY' }]
  expect((await lin.get(path)).body).toEqual([])
  expect((await lin.put(path, plans)).body).toEqual(plans)
  expect((await lin.get(path)).body).toEqual(plans)
  expect((await lin.put(path, { plans })).status).toBe(422)
  expect((await lin.get(`/api/preferences?book_id=${lin.bookId}`)).body).not.toHaveProperty('plans')
})
