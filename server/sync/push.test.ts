import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { openDevice, type Device } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
let device: Device
beforeEach(async () => {
  device = await openDevice(await household.register())
})

const create = (fields = {}) => device.event('transaction', 'CREATE', device.record(fields))
const ask = async (request: 'mutation-status' | 'cancel-mutations', ...events: object[]) =>
  (await device.person.post(`/api/sync/${request}`, { book_id: device.bookId, events })).body.results

test('whatever is sent again after a lost reply is booked once, with the same answer', async () => {
  const events = [create(), create({ amount: 'broken' }), create(), create({ account_id: 'nowhere' })]
  const first = await device.push(...events)
  expect(first.codes).toEqual(['INVALID', 'NOT_FOUND'])
  const changes = await device.pull()

  const [twice, again] = await Promise.all([device.push(...events, ...events), device.push(...events)])
  expect(twice.processed).toEqual([...first.processed, ...first.processed])
  expect(again).toEqual(first)
  await household.restart()
  expect(await device.push(...[...events].reverse())).toMatchObject({
    processed: [...first.processed].reverse(),
    rejected: [...first.rejected].reverse(),
  })
  expect(await device.pull()).toEqual(changes)
  expect(await device.balances()).toEqual([-25, 0, 0])
})

test('an id that comes again with other content is refused, and the first content stands', async () => {
  const event = create()
  await device.push(event)
  const forged = { ...event, payload: { ...event.payload, amount: '99.00', amount_minor: 9900 } }
  expect((await device.push(forged, { ...event, client_timestamp: 1 })).codes).toEqual([
    'KEY_MISMATCH',
    'KEY_MISMATCH',
  ])
  expect((await device.push(event)).processed).toEqual([event.sync_id])
  expect(await device.balances()).toEqual([-12.5, 0, 0])
})

test('one event of a batch can not harm the others, whatever it is', async () => {
  const stranger = await openDevice(await household.register())
  const bad = [
    null,
    {},
    { ...create(), sync_id: '' },
    { ...create(), payload: null },
    { ...create(), entity_type: 'book' },
    { ...create(), action: 'DROP' },
    stranger.event('transaction', 'CREATE', stranger.record()),
    device.event('category', 'UPDATE', { id: 'x', orders: [null] }),
    device.event('account_adjust', 'CREATE', {}),
  ] as object[]
  const other = await openDevice(
    device.person,
    (await device.person.post('/api/books', { name: '旅行' })).body.id,
  )
  const good = [create(), other.event('transaction', 'CREATE', other.record()), create()]
  const { processed, codes } = await device.push(good[0]!, ...bad, good[1]!, good[2]!)
  expect(processed).toEqual(good.map(({ sync_id }) => sync_id))
  expect(codes).toHaveLength(bad.length)
  expect(codes[6]).toBe('FORBIDDEN')
  expect([await device.balances(), await other.balances(), await stranger.balances()]).toEqual([
    [-25, 0, 0],
    [-12.5, 0, 0],
    [0, 0, 0],
  ])
})

const DEEP = JSON.parse('['.repeat(2000) + ']'.repeat(2000))
const NONSENSE = [null, 1.5, true, 'yes', '\ud800', [], [null], {}, { toString: 1 }, DEEP]

/** Puts each nonsense into each place of something, one at a time. */
function spoil(sound: unknown): unknown[] {
  if (typeof sound !== 'object' || !sound) return NONSENSE
  const members = Object.entries(sound).flatMap(([name, member]) =>
    spoil(member).map((wrong) => Object.assign(structuredClone(sound), { [name]: wrong })),
  )
  return [...NONSENSE, ...members]
}

test('whatever nonsense an event holds, it is booked or refused for good, and the book stays readable', async () => {
  const [food] = (await device.person.get(`/api/categories?book_id=${device.bookId}`)).body
  const [wallet] = device.accounts
  const record = device.record({ tags: ['早饭'], is_initial: 1, is_deleted: 0, images: null })
  const account = { name: '存款', currency: 'CNY', initial_balance: '1.00', initial_balance_minor: 100 }
  const sound = [
    create(record),
    device.event('transaction', 'CREATE', device.transfer()),
    device.event('transaction', 'UPDATE', { id: record.id, version: 1, notes: '', tags: [], is_initial: 0 }),
    device.event('transaction', 'DELETE', { id: record.id, version: 1 }),
    device.event('account', 'CREATE', { id: 'savings', data: account }),
    device.event('category', 'UPDATE', { id: food.id, data: { name: '吃饭' }, base: { name: '餐饮' } }),
    device.event('category', 'UPDATE', {
      id: food.id,
      orders: [{ id: food.id, sort_order: 2, base_sort_order: 1 }],
    }),
    device.event('account_adjust', 'CREATE', {
      account_id: wallet!.id,
      adjustment_schema: 1,
      currency: 'CNY',
      new_balance_minor: 1,
      expected_balance_minor: 0,
      expected_initial_minor: 0,
      result_initial_minor: 1,
      remark: '盘点',
    }),
  ]
  await device.push(sound[0]!)
  for (const event of sound) {
    const spoilt = spoil(event).map((wrong) => Object.assign({}, wrong, { sync_id: randomUUID() }))
    for (let start = 0; start < spoilt.length; start += 500) {
      const events = spoilt.slice(start, start + 500)
      expect((await device.push(...events)).codes).not.toContain('SYNC_FAILED')
      expect(await ask('mutation-status', ...events)).toHaveLength(events.length)
    }
  }
  for (const path of ['sync/delta', 'sync/financial-checkpoint', 'assets/summary', 'transactions/search']) {
    expect((await device.person.get(`/api/${path}?book_id=${device.bookId}`)).status).toBe(200)
  }
})

test('a device that never got an answer learns what became of its events', async () => {
  const [booked, refused, lost] = [create(), create({ trans_date: 'soon' }), create()]
  await device.push(booked!, refused!)
  const changed = { ...booked!, client_timestamp: 5 }
  const results = await ask('mutation-status', booked!, refused!, lost!, changed)
  expect(results.map(({ state, matched_request }: any) => [state, matched_request])).toEqual([
    ['COMPLETED', true],
    ['FAILED', true],
    ['NOT_RECEIVED', true],
    ['KEY_MISMATCH', false],
  ])
  for (const { request_hash } of results) expect(request_hash).toMatch(/^[0-9a-f]{64}$/)
})

test('a cancelled event is never booked, however late it arrives; a booked one stays', async () => {
  const record = device.record()
  const booked = device.event('transaction', 'CREATE', record)
  await device.push(booked)
  const since = await device.latestSeq()
  const stuck = device.event('transaction', 'UPDATE', { id: record.id, version: 1, amount: '99.00' })
  const results = await ask('cancel-mutations', booked, stuck)
  expect(results.map(({ state }: any) => state)).toEqual(['COMPLETED', 'CANCELLED'])
  expect(await device.pull(since)).toMatchObject([
    { action: 'UPDATE', payload: { amount: '12.50', version: 1 } },
  ])

  expect((await device.push(stuck)).codes).toEqual(['MUTATION_CANCELLED'])
  expect((await ask('cancel-mutations', stuck))[0].state).toBe('CANCELLED')
  expect(await device.pull(since)).toHaveLength(1)
  expect(await device.balances()).toEqual([-12.5, 0, 0])
})

test('no request of the protocol opens the book of someone else', async () => {
  const stranger = await household.register()
  const query = `book_id=${device.bookId}`
  const events = [create()]
  const replies = await Promise.all([
    stranger.get(`/api/sync/delta?${query}`),
    stranger.get(`/api/sync/bootstrap?${query}`),
    stranger.get(`/api/sync/financial-checkpoint?${query}`),
    stranger.post('/api/sync/mutation-status', { book_id: device.bookId, events }),
    stranger.post('/api/sync/cancel-mutations', { book_id: device.bookId, events }),
    stranger.post('/api/sync/recovery-snapshot', { book_id: device.bookId, transaction_ids: [] }),
  ])
  expect(replies.map(({ status }) => status)).toEqual([403, 403, 403, 403, 403, 403])
})
