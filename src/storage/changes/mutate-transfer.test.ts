/*
 * Checks through `mutate` that the two legs of a transfer are created, edited and deleted as a
 * pair. Before each test a new ledger gets one transfer of 100 from `bank` to `cash`, with the
 * legs `out` and `in`, and the tests then compare what is left in the store.
 */
import { beforeEach, expect, test } from 'vitest'
import type { LocalStore } from '../store/store'
import { change, contents, openLedger, record, transfer } from '../store/test-ledger'
import { mutate } from './mutate'

let store: LocalStore

beforeEach(async () => {
  store = openLedger()
  await mutate(store, change('CREATE', transfer({ amount: '100', images: '["a"]' })))
})

const legs = async () => (await contents(store)).rows

test('money leaves one account and reaches the other', async () => {
  expect(await legs()).toMatchObject([
    { id: 'in', business_kind: 'TRANSFER_IN', account_id: 'cash', amount: 100, version: 1 },
    { id: 'out', business_kind: 'TRANSFER_OUT', account_id: 'bank', amount: 100, version: 1 },
  ])
  expect((await legs())[0]).not.toHaveProperty('transfer')
  // The ids `x` and `y` are new and the accounts differ, so the batch that the setup already
  // booked is what stops this one.
  await expect(
    mutate(
      store,
      change(
        'CREATE',
        transfer({ id: 'x', related_ids: ['x', 'y'], transfer: { id: 'y', account_id: 'cash' } }),
      ),
    ),
  ).rejects.toThrow('转账批次已存在')
})

test('both legs follow a change of one', async () => {
  const edit = change('UPDATE', {
    id: 'in',
    type: 'TRANSFER',
    batch_id: 'batch',
    amount: '80',
    images: '["b"]',
  })
  await mutate(store, edit)
  // The event keeps version 1, the one it changes, while the rows below move on to 2. The account
  // was not in the patch and comes from the stored leg.
  expect(edit.payload).toMatchObject({ version: 1, related_ids: ['in', 'out'], account_id: 'cash' })
  // The new images reach only the leg that was named; the other keeps its own.
  expect(await legs()).toMatchObject([
    { id: 'in', account_id: 'cash', amount: 80, amount_minor: 8000, version: 2, images: '["b"]' },
    { id: 'out', account_id: 'bank', amount: 80, amount_minor: 8000, version: 2, images: '["a"]' },
  ])
})

test.each([{ account_id: 'other' }, { type: 'EXPENSE' }, { currency: 'USD' }, { category_id: 'food' }])(
  'one leg alone cannot become %o',
  async (patch) => {
    const before = await contents(store)
    const edit = change('UPDATE', { id: 'out', ...patch })
    await expect(mutate(store, edit)).rejects.toThrow('不能通过单腿更换转账账户或类型')
    expect(await contents(store)).toEqual(before)
  },
)

test('a transfer with one leg missing or apart is not changed', async () => {
  // Writes past `mutate` to push one leg to version 5 while the other stays at 1, which no paired
  // change would do.
  await store.transaction(['transactions'], 'readwrite', async (transaction) => {
    const [incoming] = await transaction.all('transactions')
    transaction.put('transactions', { ...incoming!, version: 5 })
  })
  const edit = change('UPDATE', { id: 'out', amount: '1' })
  await expect(mutate(store, edit)).rejects.toThrow('转账双腿不完整，请先核对')
})

test('deleting one leg deletes both, and nothing else of the batch', async () => {
  // This row shares the batch but is no transfer leg, so looking up the batch finds it and the
  // filter by type must spare it.
  await store.transaction(['transactions'], 'readwrite', (transaction) =>
    transaction.put('transactions', record({ id: 'fee', batch_id: 'batch' })),
  )
  const deletion = change('DELETE', { id: 'in', version: 1, type: 'TRANSFER', batch_id: 'batch' })
  await mutate(store, deletion)
  expect(deletion.payload.related_ids).toEqual(['in', 'out'])
  expect(await legs()).toMatchObject([{ id: 'fee' }])
})
