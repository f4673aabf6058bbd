/*
 * Checks that the two legs of a transfer are booked, changed, deleted and reported together. A
 * device sends a transfer as one event, and the feed brings it back as two records that share a
 * `batch_id`. `send` wraps an action in an event and pushes it; where a test asks about a change
 * later, it builds the event itself to keep its `sync_id`.
 */
import { beforeEach, expect, test } from 'vitest'
import { openDevice, type Device } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
let device: Device
beforeEach(async () => {
  device = await openDevice(await household.register())
})

const send = (action: 'CREATE' | 'UPDATE' | 'DELETE', record: object) =>
  device.push(device.event('transaction', action, record))

test('a transfer moves money in one piece, is changed in one piece and deleted in one piece', async () => {
  const transfer = device.transfer({ notes: '还信用卡' })
  const [outgoing, incoming] = transfer.related_ids!
  const since = await device.latestSeq()
  await send('CREATE', transfer)
  expect(await device.balances()).toEqual([-12.5, 12.5, 0])

  // The change names the incoming leg and the deletion further down the outgoing one: either id
  // reaches the whole transfer.
  const named = {
    id: incoming,
    type: 'TRANSFER',
    batch_id: transfer.batch_id,
    related_ids: transfer.related_ids,
  }
  await send('UPDATE', {
    ...named,
    version: 1,
    amount: '30.00',
    amount_minor: 3000,
    notes: null,
    images: '["x"]',
  })
  expect(await device.balances()).toEqual([-30, 30, 0])

  const legs = (await device.pull(since)).map(({ payload }) => payload)
  // Each event writes both legs, the outgoing one first, and raises both versions alike.
  expect(legs.map(({ id, business_kind, version }) => [id, business_kind, version])).toEqual([
    [outgoing, 'TRANSFER_OUT', 1],
    [incoming, 'TRANSFER_IN', 1],
    [outgoing, 'TRANSFER_OUT', 2],
    [incoming, 'TRANSFER_IN', 2],
  ])
  for (const leg of legs) {
    expect(Object.keys(leg)).not.toEqual(expect.arrayContaining(['transfer']))
    expect([leg.source_type, leg.related_ids, leg.batch_id]).toEqual([
      undefined,
      undefined,
      transfer.batch_id,
    ])
    // The cleared notes reach both legs, whereas the image stays with the leg that was named.
    expect(leg.raw_notes).toBe(leg.version === 1 ? '还信用卡' : '')
    expect(leg.images).toBe(leg.version === 2 && leg.id === incoming ? '["x"]' : undefined)
  }

  await send('DELETE', { id: outgoing, version: 2 })
  expect(await device.balances()).toEqual([0, 0, 0])
  // The first four entries are the creation and the change, two legs each; the one deletion adds
  // two more.
  expect((await device.pull(since)).slice(4).map(({ action }) => action)).toEqual(['DELETE', 'DELETE'])
})

test('however often a device asks about one change, it hears of it once', async () => {
  const transfer = device.transfer()
  const { id, related_ids } = transfer
  await send('CREATE', transfer)
  const change = device.event('transaction', 'UPDATE', {
    id,
    related_ids,
    type: 'TRANSFER',
    version: 1,
    notes: '房租',
  })
  await device.push(change)
  // The list holds one event 500 times, so all copies share a `sync_id` and have to end in a
  // single result.
  const question = {
    book_id: device.bookId,
    events: Array(500).fill(change),
    include_transfer_history: true,
  }
  const { results } = (await device.person.post('/api/sync/mutation-status', question)).body
  expect(results).toMatchObject([
    { state: 'COMPLETED', transfer_history: { before: [{}, {}], after: [{}, {}] } },
  ])
})

test('half a transfer is never booked', async () => {
  const [wallet, , cash] = device.accounts
  const toCash = { id: 'incoming', account_id: cash!.id }
  // In turn: no second leg, both legs in one account, a second leg in an unknown account, no
  // batch, and a category, which a transfer may not have.
  const refused = [
    device.transfer({ transfer: undefined }),
    device.transfer({ transfer: { ...toCash, account_id: wallet!.id } }),
    device.transfer({ transfer: { ...toCash, account_id: 'nowhere' } }),
    device.transfer({ batch_id: undefined }),
    device.transfer({ category_id: 'food' }),
  ]
  for (const transfer of refused) expect((await send('CREATE', transfer)).processed).toEqual([])

  const transfer = device.transfer()
  await send('CREATE', transfer)
  // The transfer is new, but its batch is already taken by the one above.
  expect((await send('CREATE', device.transfer({ batch_id: transfer.batch_id }))).codes).toEqual(['EXISTS'])
  const moved = { id: transfer.id, version: 1, account_id: cash!.id }
  // The version is the right one, so it is the change itself that is refused: neither the account
  // of one leg nor the type may be altered like this.
  expect((await send('UPDATE', moved)).codes).toEqual(['INVALID'])
  expect((await send('UPDATE', { id: transfer.id, version: 1, type: 'EXPENSE' })).codes).toEqual(['INVALID'])
  expect(await device.balances()).toEqual([-12.5, 12.5, 0])
})

test('the history of a change shows both legs before and after it', async () => {
  const transfer = device.transfer()
  const { id, type, batch_id, related_ids } = transfer
  await send('CREATE', transfer)
  const change = device.event('transaction', 'UPDATE', {
    id,
    type,
    batch_id,
    related_ids,
    version: 1,
    trans_date: '2026-05-02',
  })
  await device.push(change)
  // A later change, so that the answer has to come from the event asked about and not from the
  // present state.
  await send('UPDATE', { id, type, batch_id, related_ids, version: 2, trans_date: '2026-05-03' })

  const { body } = await device.person.post('/api/sync/mutation-status', {
    book_id: device.bookId,
    events: [change],
    include_transfer_history: true,
  })
  const { schema, before, after } = body.results[0].transfer_history
  expect(schema).toBe(1)
  // Version 1 of 1 May comes before and version 2 of 2 May after; 3 May must not show up.
  expect(summary(before)).toEqual(related_ids!.map((leg) => [leg, 1, '2026-05-01']))
  expect(summary(after)).toEqual(related_ids!.map((leg) => [leg, 2, '2026-05-02']))
  // Both old legs were written before either of the new ones.
  expect(Math.max(...before.map(({ seq }: any) => seq))).toBeLessThan(
    Math.min(...after.map(({ seq }: any) => seq)),
  )
})

const summary = (legs: { seq: number; row: any }[]) =>
  legs.map(({ row }) => [row.id, row.version, row.trans_date])
