import { beforeEach, expect, test } from 'vitest'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { openDevice, type Device } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
let device: Device
beforeEach(async () => {
  device = await openDevice(await household.register())
})

async function expenseCategories(): Promise<CategoryRow[]> {
  const { body } = await device.person.get(`/api/categories?book_id=${device.bookId}`)
  return (body as CategoryRow[]).filter(({ type }) => type === 'EXPENSE')
}
const accounts = async (): Promise<AccountRow[]> =>
  (await device.person.get(`/api/accounts?book_id=${device.bookId}`)).body

const order = (id: string, sort_order: number, base_sort_order: number) => ({
  id,
  sort_order,
  base_sort_order,
})

const seen = ({ name, sub_title = '', card_number = '', icon = '', sort_order = 0 }: AccountRow) => ({
  name,
  sub_title,
  card_number,
  icon,
  sort_order,
})

test('a category keeps its quick tags under another name', async () => {
  const tags = `/api/categories/tags/`
  const book = `?book_id=${device.bookId}`
  const add = (tag: string) => device.person.post(`${tags}add${book}`, { category_name: '日用', tag })
  for (const tag of ['猫砂', '拼团']) await add(tag)
  const { id } = (await expenseCategories()).find(({ name }) => name === '日用')!
  await device.push(
    device.event('category', 'UPDATE', { id, data: { name: '家里' }, base: { name: '日用' } }),
  )
  expect((await device.person.get(`${tags}all${book}`)).body).toMatchObject({ 家里: ['猫砂', '拼团'] })
})

test('a category is made, renamed and deleted, each time under its own change', async () => {
  const since = await device.latestSeq()
  const events = [
    device.event('category', 'CREATE', {
      id: 'c-1',
      data: { name: '露营', type: 'EXPENSE', sort_order: 33 },
    }),
    device.event('category', 'UPDATE', { id: 'c-1', data: { name: '徒步' }, base: { name: '露营' } }),
    device.event('category', 'DELETE', { id: 'c-1', base: { name: '徒步', icon_key: '', sort_order: 33 } }),
  ]
  const made = {
    id: 'c-1',
    book_id: device.bookId,
    name: '露营',
    type: 'EXPENSE',
    sort_order: 33,
    is_preset: 0,
  }
  const states = [made, { ...made, name: '徒步' }, null]
  for (const event of events) expect((await device.push(event)).codes).toEqual([])
  expect(await device.pull(since)).toMatchObject(
    events.map(({ action, sync_id }, index) => ({
      entity_id: 'c-1',
      action,
      payload: states[index],
      client_mutation_id: sync_id,
    })),
  )
  expect(await expenseCategories()).toHaveLength(33)
})

test('whoever changes what another has changed meanwhile has to look again', async () => {
  const [food] = await expenseCategories()
  const rename = (name: string) =>
    device.event('category', 'UPDATE', { id: food!.id, data: { name }, base: { name: '餐饮' } })
  expect((await device.push(rename('吃饭'), rename('美食'))).codes).toEqual(['CHANGED'])
  const deletion = { id: food!.id, base: { name: '餐饮', icon_key: 'food', sort_order: 1 } }
  expect((await device.push(device.event('category', 'DELETE', deletion))).codes).toEqual(['CHANGED'])
  expect((await expenseCategories())[0]!.name).toBe('吃饭')
})

test('a new order is taken whole or not at all, with a change for each entry', async () => {
  const [first, second, third] = await expenseCategories()
  const send = (...orders: object[]) =>
    device.push(device.event('category', 'UPDATE', { id: first!.id, orders }))

  const since = await device.latestSeq()
  expect((await send(order(first!.id, 2, 1), order(second!.id, 1, 2))).codes).toEqual([])
  expect((await device.pull(since)).map(({ entity_id }) => entity_id)).toEqual([first!.id, second!.id])
  expect((await send(order(third!.id, 1, 3), order(first!.id, 3, 1))).codes).toEqual(['CHANGED'])
  expect((await expenseCategories()).slice(0, 4).map(({ name }) => name)).toEqual([
    '购物',
    '餐饮',
    '日用',
    '交通',
  ])
})

test('an account with money or a history stays', async () => {
  const savings = { name: '存款', type: 'DEBIT_CARD', group_type: 'DEBIT', initial_balance: '100.00' }
  const opening = { currency: 'CNY', initial_balance_minor: 10000 }
  await device.push(device.event('account', 'CREATE', { id: 'a-1', data: { ...savings, ...opening } }))
  expect((await accounts()).at(-1)).toMatchObject({ ...savings, id: 'a-1', current_balance: 100 })

  const record = device.event('transaction', 'CREATE', device.record())
  await device.push(record)
  const [wallet, , , bank] = await accounts()
  for (const account of [wallet!, bank!]) {
    const deletion = device.event('account', 'DELETE', { id: account.id, base: seen(account) })
    expect((await device.push(deletion)).codes).toEqual(['IN_USE'])
  }
  expect(await accounts()).toHaveLength(4)
})

test.each([
  ['CNY', 10000, -2500, [75, -25]],
  ['JPY', 10000, -2500, [7500, -2500]],
  ['KWD', 10001, 1, [10, 0.001]],
])('an account in %s is set to what was counted', async (currency, spent, counted, balances) => {
  const { body: book } = await device.person.post('/api/books', { name: currency, currency })
  device = await openDevice(device.person, book.id, currency)
  const [wallet, bank] = device.accounts
  await device.push(device.event('transaction', 'CREATE', device.record({ amount_minor: spent })))

  const adjust = (account_id: string, seenNow: number, new_balance_minor: number) =>
    device.event('account_adjust', 'CREATE', {
      account_id,
      adjustment_schema: 1,
      currency,
      new_balance_minor,
      expected_balance_minor: seenNow,
      expected_initial_minor: 0,
      result_initial_minor: new_balance_minor - seenNow,
      remark: '盘点',
    })
  const target = spent === 10001 ? 10000 : 7500
  const events = [adjust(wallet!.id, -spent, target), adjust(bank!.id, 0, counted)]
  expect((await device.push(...events, ...events)).codes).toEqual([])
  expect((await device.balances()).slice(0, 2)).toEqual(balances)
  expect((await device.push(adjust(wallet!.id, -spent, 1), adjust(bank!.id, 0, 1))).codes).toEqual([
    'CHANGED',
    'CHANGED',
  ])
  const path = `/api/accounts/${wallet!.id}/adjustment-logs?book_id=${book.id}`
  const { items } = (await device.person.get(path)).body
  expect(items).toMatchObject([{ id: events[0]!.sync_id, new_balance_minor: target, remark: '盘点' }])
})
