/*
 * Pushes transaction events from one test device and checks the answer codes, the feed and the
 * account balances that come of them. The household is shared by all tests here, while
 * `beforeEach` registers a new person with a new device, so balances start from zero in each test.
 * Tests that look at the feed take `latestSeq` just before the steps they care about and pull from
 * there, so the expected lists are complete. The `version` that an event names has to follow the
 * changes pushed before it, which makes the order of pushes part of each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { openDevice, type Device } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
let device: Device
beforeEach(async () => {
  device = await openDevice(await household.register())
})

const create = (record: object) => device.event('transaction', 'CREATE', record)
const update = (record: object) => device.event('transaction', 'UPDATE', record)
const remove = (record: object) => device.event('transaction', 'DELETE', record)

test('a record comes back as it was sent, with its origin', async () => {
  const record = device.record({ tag: '早饭', tags: ['早饭'], images: null })
  const event = create(record)
  const since = await device.latestSeq()
  expect(await device.push(event)).toMatchObject({ processed: [event.sync_id], codes: [] })

  // `toEqual` compares the whole payload, so the field that the feed does not carry has to come
  // off before the rest is expected unchanged.
  const { sync_status: _, ...sent } = record
  expect(await device.pull(since)).toEqual([
    {
      seq: since + 1,
      entity_type: 'transaction',
      entity_id: record.id,
      action: 'CREATE',
      payload: {
        ...sent,
        source_type: 'SYNC',
        source_ref: event.sync_id,
        raw_notes: '#早饭 早餐',
        creator_id: device.person.user.id,
        creator_name: `尾号${device.person.phone.slice(-4)}`,
        creator_emoji: '👤',
      },
      client_mutation_id: event.sync_id,
    },
  ])
  expect(await device.balances()).toEqual([-12.5, 0, 0])
})

test('a change may name a few fields only, and raises the version by one', async () => {
  const record = device.record({ tag: '早饭', tags: ['早饭', '外卖'] })
  await device.push(create(record))
  const since = await device.latestSeq()
  // The amount comes without minor units, which have to follow from it: '20' becomes 2000. With
  // the notes gone, `raw_notes` shrinks to the tag.
  await device.push(update({ id: record.id, version: 1, amount: '20', notes: null }))
  // This names version 2 because the change before it raised the record from 1. The new tag takes
  // the place of the old one within `tags` and leaves '外卖' alone, while `raw_notes` keeps the old
  // tag.
  await device.push(update({ id: record.id, version: 2, tag: '午饭', source_ref: 'other' }))

  const [first, second] = (await device.pull(since)).map(({ payload }) => payload)
  expect(first).toMatchObject({ amount: '20', amount_minor: 2000, notes: '', raw_notes: '#早饭', version: 2 })
  expect(second).toMatchObject({
    tags: ['午饭', '外卖'],
    raw_notes: '#早饭',
    version: 3,
    trans_date: '2026-05-01',
  })
  // Where a record came from is settled when it is created; the `source_ref` that the second
  // change names is passed over.
  expect(second.source_ref).toBe(first.source_ref)
  expect(await device.balances()).toEqual([-20, 0, 0])
})

test('a change leaves everything as it was that it does not name', async () => {
  const record = device.record({ category_id: 'food', tag: '早饭', tags: ['早饭'] })
  const since = await device.latestSeq()
  await device.push(create(record))
  await device.push(update({ id: record.id, version: 1, amount: '20.00' }))
  const [created, changed] = (await device.pull(since)).map(({ payload }) => payload)
  expect(created).toMatchObject({ category_id: 'food', trans_time: '08:30:00' })
  // A comparison of the whole payload, so any field besides the two amounts and the version that
  // shifted would fail here.
  expect(changed).toEqual({ ...created, amount: '20.00', amount_minor: 2000, version: 2 })
})

test('of two changes of one state the second is refused, and the record is sent out again', async () => {
  const record = device.record()
  await device.push(create(record))
  await device.push(update({ id: record.id, version: 1, amount: '1.00' }))
  const since = await device.latestSeq()

  // Both events still name version 1, but the record stands at version 2 since the change above.
  for (const late of [
    update({ id: record.id, version: 1, amount: '2.00' }),
    remove({ id: record.id, version: 1 }),
  ]) {
    expect((await device.push(late)).codes).toEqual(['CHANGED'])
  }
  // Two refusals leave one entry in the feed, as the lengths of the lists must agree too. It
  // carries the state that won, and its `client_mutation_id` is null because no event of a device
  // made it.
  expect(await device.pull(since)).toMatchObject([
    { action: 'UPDATE', client_mutation_id: null, payload: { amount: '1.00', version: 2 } },
  ])
})

test('a deleted record stays deleted, whoever deletes or changes it again', async () => {
  const record = device.record()
  await device.push(create(record))
  const since = await device.latestSeq()
  const first = remove({ id: record.id, version: 1 })
  // Without a version the deletion is not tied to a state, and it counts as processed although the
  // record is gone by then.
  const second = remove({ id: record.id })
  expect((await device.push(first, second)).processed).toEqual([first.sync_id, second.sync_id])
  expect((await device.push(update({ id: record.id, version: 2, amount: '1.00' }))).codes).toEqual([
    'NOT_FOUND',
  ])
  // The id of a deleted record stays taken, so the same record cannot be created anew.
  expect((await device.push(create(record))).codes).toEqual(['EXISTS'])

  const deletion = { action: 'DELETE', entity_id: record.id, payload: null }
  // Four events followed the creation, yet the feed gains just two entries, both deletions.
  expect(await device.pull(since)).toMatchObject([deletion, deletion])
  expect(await device.balances()).toEqual([0, 0, 0])
})

test('a plan that two devices ran on one day books once, and never again after its record was deleted', async () => {
  const plan = { source_type: 'SCHEDULED', source_ref: `schedule:${'a'.repeat(64)}` }
  const record = device.record(plan)
  // The same record in three events with a `sync_id` each, so these are separate attempts and not
  // one event sent again.
  const attempts = [1, 2, 3].map(() => create(record))
  await device.push(attempts[0]!)
  const since = await device.latestSeq()
  // An ordinary record would be answered with EXISTS here. For a plan the attempt counts as
  // processed, so the second device can let go of it.
  expect((await device.push(attempts[1]!)).processed).toEqual([attempts[1]!.sync_id])
  await device.push(remove({ id: record.id, version: 1 }))
  expect((await device.push(attempts[2]!)).processed).toEqual([attempts[2]!.sync_id])

  const changes = await device.pull(since)
  // In order: the second attempt brings the booked record again, still at version 1, then comes
  // the deletion, and the third attempt is answered with the deletion once more instead of a new
  // booking.
  expect(changes.map(({ action }) => action)).toEqual(['UPDATE', 'DELETE', 'DELETE'])
  expect(changes[0]).toMatchObject({
    payload: { ...plan, version: 1 },
    client_mutation_id: attempts[1]!.sync_id,
  })
  expect(await device.balances()).toEqual([0, 0, 0])
})

test.each([
  ['no amount', { amount: undefined }],
  ['an amount that differs from its minor units', { amount: '12.51' }],
  ['a day that does not exist', { trans_date: '2026-02-30' }],
  ['another currency', { currency: 'USD' }],
  ['no type', { type: undefined }],
  ['notes that are no text', { notes: { text: 'x' } }],
  ['an id that no database can sort', { id: '流水' }],
  ['a mark of deletion', { is_deleted: 1 }],
])('a record with %s is refused for good', async (_, fields) => {
  // The fields are laid over a complete record, so each case breaks one thing. The amount '12.51',
  // for example, no longer fits the 1250 minor units beside it.
  const event = create({ ...device.record(), ...fields })
  // The same event twice in one push gets the refusal twice; its second copy must not pass as
  // already processed.
  expect((await device.push(event, event)).codes).toEqual(['INVALID', 'INVALID'])
  expect(await device.balances()).toEqual([0, 0, 0])
})

test('an account deleted meanwhile comes back with the record that needs it', async () => {
  const account = device.accounts[2]!
  const base = { name: account.name, sub_title: '', card_number: '', icon: '', sort_order: 3 }
  expect((await device.push(device.event('account', 'DELETE', { id: account.id, base }))).codes).toEqual([])
  // A deleted account drops out of the list of balances, which is why two are left.
  expect(await device.balances()).toEqual([0, 0])

  const since = await device.latestSeq()
  await device.push(create(device.record({ account_id: account.id })))
  // The account comes before the record in the feed, so a device that applies changes in order
  // knows the account when the record arrives.
  const [revived, record] = await device.pull(since)
  expect(revived).toMatchObject({ entity_type: 'account', action: 'CREATE', payload: { name: '现金' } })
  expect(revived!.payload).not.toHaveProperty('is_deleted')
  expect(record).toMatchObject({ entity_type: 'transaction' })
  expect(await device.balances()).toEqual([0, 0, -12.5])
  // Coming back is for accounts that once existed; an id that the book never had is refused.
  expect((await device.push(create(device.record({ account_id: 'nowhere' })))).codes).toEqual(['NOT_FOUND'])
})
