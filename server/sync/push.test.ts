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

test('whoever sends what another device had sent for them hears what became of it since', async () => {
  const record = device.record()
  const { id } = record
  const [lunch, tea] = [device.event('transaction', 'CREATE', record), create()]
  await device.push(lunch, tea)
  await device.push(device.event('transaction', 'DELETE', { id, version: 1 }))
  const since = await device.latestSeq()
  expect((await device.push(lunch, tea)).codes).toEqual([])
  expect(await device.pull(since)).toMatchObject([{ entity_id: id, action: 'DELETE' }])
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

test('a device that never got an answer learns what became of its events', async () => {
  const [booked, refused, lost] = [create(), create({ trans_date: 'soon' }), create()]
  await device.push(booked!, refused!)
  const changed = { ...booked!, client_timestamp: 5 }
  const results = [
    ...(await ask('mutation-status', booked!, refused!, lost!)),
    ...(await ask('mutation-status', changed)),
  ]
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
  const results = await ask('cancel-mutations', booked, stuck, stuck)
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
