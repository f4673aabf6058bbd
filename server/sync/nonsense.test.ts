import { expect, test } from 'vitest'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()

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

test('an event full of nonsense is booked or refused for good, and the book stays readable', async () => {
  const device = await openDevice(await household.register())
  const { event, bookId } = device
  const [a, b] = ['own-a', 'own-b']
  const record = device.record({ id: a, tags: ['早饭'], is_initial: 1, is_deleted: 0 })
  const marked = event('transaction', 'CREATE', { ...record, something: 'new' })
  const moved = device.transfer({ id: a, batch_id: a, related_ids: [a, b] })
  const money = { currency: 'CNY', initial_balance: '1.00', initial_balance_minor: 100 }
  const account = event('account', 'CREATE', { id: a, data: { name: '存款', ...money } })
  const category = event('category', 'CREATE', {
    id: a,
    data: { name: '露营', type: 'EXPENSE', sort_order: 1 },
  })
  const counted = {
    account_id: a,
    adjustment_schema: 1,
    currency: 'CNY',
    new_balance_minor: 1,
    expected_balance_minor: 100,
    expected_initial_minor: 100,
    result_initial_minor: 1,
    remark: '盘点',
  }
  const orders = [{ id: a, sort_order: 2, base_sort_order: 1 }]
  // The last event of each is spoilt, the one before it makes what it changes.
  const stories = [
    [marked],
    [event('transaction', 'CREATE', { ...moved, transfer: { ...moved.transfer, id: b } })],
    [marked, event('transaction', 'UPDATE', { id: a, version: 1, notes: '', tags: [], is_initial: 0 })],
    [marked, event('transaction', 'DELETE', { id: a, version: 1 })],
    [account],
    [account, event('account_adjust', 'CREATE', counted)],
    [category, event('category', 'UPDATE', { id: a, data: { name: '徒步' }, base: { name: '露营' } })],
    [category, event('category', 'UPDATE', { id: a, orders })],
  ]
  const ask = (events: object[]) =>
    device.person.post('/api/sync/mutation-status', { book_id: bookId, events })
  for (const story of stories) {
    const before = story.slice(0, -1)
    const events = spoil(story.at(-1)).flatMap((wrong, index) => {
      const own = [...before, wrong].map((each, place) =>
        Object.assign({}, each, { sync_id: `own-${place}` }),
      )
      return JSON.parse(
        JSON.stringify(own).replaceAll('own-', `${bookId}-${stories.indexOf(story)}-${index}-`),
      )
    })
    for (let start = 0; start < events.length; start += 500) {
      const batch = events.slice(start, start + 500)
      expect((await device.push(...batch)).codes).not.toContain('SYNC_FAILED')
      expect((await ask(batch)).body.results).toHaveLength(batch.length)
    }
  }
  for (const path of ['sync/delta', 'sync/financial-checkpoint', 'assets/summary', 'transactions/search']) {
    expect((await device.person.get(`/api/${path}?book_id=${bookId}`)).status).toBe(200)
  }
})
