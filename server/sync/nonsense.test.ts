import { expect, test } from 'vitest'
import { openDevice, type Device } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const device = await openDevice(await household.register())

const DEEP = JSON.parse('['.repeat(20) + ']'.repeat(20))
const NONSENSE = [null, 1.5, 'yes', '\ud800', [null], { toString: 1 }, DEEP]

/** Puts each nonsense into each place of something, one at a time. */
function spoil(sound: unknown): unknown[] {
  if (typeof sound !== 'object' || !sound) return NONSENSE
  const members = Object.entries(sound).flatMap(([name, member]) =>
    spoil(member).map((wrong) => Object.assign(structuredClone(sound), { [name]: wrong })),
  )
  return [...NONSENSE, ...members]
}

/** Sound events of each kind, each after those that make what it changes. Their ids begin with `own-`. */
function listStories({ event, record, transfer }: Device): [string, ...object[]][] {
  const id = 'own-id'
  const legs = { batch_id: id, transfer: { id: 'own-leg', account_id: device.accounts[1]!.id } }
  const money = { currency: 'CNY', initial_balance: '1.00', initial_balance_minor: 100 }
  const seen = { expected_balance_minor: 100, expected_initial_minor: 100 }
  const counted = { ...seen, new_balance_minor: 1, result_initial_minor: 1, currency: 'CNY', remark: '盘点' }
  const make = event(
    'transaction',
    'CREATE',
    record({ id, tags: ['早饭'], is_initial: 1, is_deleted: 0, images: '[]' }),
  )
  const account = event('account', 'CREATE', { id, data: { name: '存款', ...money } })
  const category = event('category', 'CREATE', { id, data: { name: '露营', type: 'EXPENSE', sort_order: 1 } })
  const rename = { id, data: { name: '徒步' }, base: { name: '露营' } }
  const reorder = { id, orders: [{ id, sort_order: 2, base_sort_order: 1 }] }
  return [
    ['a new record', make],
    [
      'a new transfer',
      event('transaction', 'CREATE', transfer({ id, ...legs, related_ids: [id, 'own-leg'] })),
    ],
    [
      'a changed record',
      make,
      event('transaction', 'UPDATE', { id, version: 1, notes: '', tags: [], more: '' }),
    ],
    ['a deleted record', make, event('transaction', 'DELETE', { id, version: 1 })],
    ['a new account', account],
    [
      'a counted account',
      account,
      event('account_adjust', 'CREATE', { account_id: id, adjustment_schema: 1, ...counted }),
    ],
    ['a renamed category', category, event('category', 'UPDATE', rename)],
    ['a new order', category, event('category', 'UPDATE', reorder)],
  ]
}

test.each(listStories(device))(
  '%s full of nonsense is booked or refused for good',
  async (name, ...story) => {
    const events = spoil(story.pop()).flatMap((wrong, index) => {
      const told = [...story, wrong].map((each, place) =>
        Object.assign({}, each, { sync_id: `own-${place}` }),
      )
      return JSON.parse(JSON.stringify(told).replaceAll('own-', `${name.replaceAll(' ', '-')}-${index}-`))
    })
    const batches = Array.from({ length: Math.ceil(events.length / 500) }, (_, page) =>
      events.slice(page * 500, (page + 1) * 500),
    )
    for (const batch of batches) {
      expect((await device.push(...batch)).codes).not.toContain('SYNC_FAILED')
      const question = { book_id: device.bookId, events: batch }
      expect((await device.person.post('/api/sync/mutation-status', question)).status).toBe(200)
    }
    for (const path of ['sync/delta', 'sync/financial-checkpoint', 'assets/summary', 'transactions/search']) {
      expect((await device.person.get(`/api/${path}?book_id=${device.bookId}`)).status).toBe(200)
    }
  },
  20_000,
)
