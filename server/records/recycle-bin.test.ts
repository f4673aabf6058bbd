import { afterEach, expect, test, vi } from 'vitest'
import { metadataBaseFields, normalizeMetadataValue } from '@/ledger/category-and-account-fields'
import type { TransactionRow } from '@/ledger/types'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const person = await household.register('correct horse')

afterEach(() => {
  vi.useRealTimers()
})

async function openBin() {
  const { body: book } = await person.post('/api/books', { name: '旅行' })
  const device = await openDevice(person, book.id)
  const ask = (action: string) => person.post(`/api/transactions/${action}?book_id=${book.id}`)
  const deleted = async (): Promise<TransactionRow[]> =>
    (await person.get(`/api/transactions/deleted?book_id=${book.id}`)).body.data
  const remove = (...ids: string[]) =>
    device.push(...ids.map((id) => device.event('transaction', 'DELETE', { id })))
  return { ...device, ask, deleted, remove, restore: (id: string) => ask(`restore/${id}`) }
}

const idsOf = (rows: { id: string }[]) => rows.map(({ id }) => id)

test('a deleted record comes back as it was, once', async () => {
  const { record, event, push, pull, ask, deleted, remove, restore, balances } = await openBin()
  const [lunch, tea] = [record({ notes: '午饭' }), record({ notes: '奶茶' })]
  // Only whoever clears the whole book says so of its records.
  await push(event('transaction', 'CREATE', { ...lunch, is_cleared: 1 }), event('transaction', 'CREATE', tea))
  await remove(lunch.id, tea.id)
  expect(idsOf(await deleted())).toEqual([tea.id, lunch.id])

  expect((await restore(lunch.id)).status).toBe(200)
  expect(await balances()).toEqual([-12.5, 0, 0])
  const change = (await pull()).at(-1)!
  expect(change).toMatchObject({ entity_id: lunch.id, payload: { notes: '午饭', version: 3 } })
  expect(change.payload).not.toHaveProperty('is_deleted')
  expect((await restore(lunch.id)).status).toBe(200)
  expect((await pull()).at(-1)).toEqual(change)

  expect((await ask('restore-all')).body.message).toBe('已恢复 1 笔流水')
  expect((await ask('restore-all')).body.message).toContain('没有可以恢复的流水')
  expect(await deleted()).toEqual([])
  // It is an ordinary record again.
  expect(
    await push(event('transaction', 'UPDATE', { id: lunch.id, version: 3, notes: '晚饭' })),
  ).toMatchObject({
    codes: [],
  })
})

test.each(['restore', 'restore-all'])(
  '%s brings a transfer with both legs, and the account that is gone',
  async (way) => {
    const { accounts, transfer, event, push, pull, ask, remove, balances } = await openBin()
    const cardId = crypto.randomUUID()
    const card = { id: cardId, data: { name: '旧卡', type: 'DEBIT_CARD' } }
    const sent = transfer({ transfer: { id: crypto.randomUUID(), account_id: cardId } })
    expect(await push(event('account', 'CREATE', card), event('transaction', 'CREATE', sent))).toMatchObject({
      codes: [],
    })
    await remove(sent.id)
    const { payload } = (await pull()).find(({ entity_id }) => entity_id === cardId)!
    const base = Object.fromEntries(
      metadataBaseFields('account').map((field) => [field, normalizeMetadataValue(payload[field], field)]),
    )
    expect(await push(event('account', 'DELETE', { id: cardId, base }))).toMatchObject({ codes: [] })
    expect(await balances()).toHaveLength(accounts.length)

    const since = (await pull()).at(-1)!.seq
    await ask(way === 'restore' ? `restore/${sent.transfer!.id}` : 'restore-all')
    const legs = (await pull(since)).filter(({ entity_type }) => entity_type === 'transaction')
    expect(legs.map((change) => [change.entity_id, change.payload.version]).sort()).toEqual(
      [sent.id, sent.transfer!.id].map((id) => [id, 3]).sort(),
    )
    expect((await balances()).sort()).toEqual([-12.5, 0, 0, 12.5])
  },
)

test('a device never hears of one leg alone', async () => {
  const { bookId, record, transfer, event, push, pull, ask, remove } = await openBin()
  const rows = [record(), transfer()]
  await push(...rows.map((row) => event('transaction', 'CREATE', row)))
  await remove(...rows.map(({ id }) => id))
  const since = (await pull()).at(-1)!.seq
  for (const { id } of rows) await ask(`restore/${id}`)
  const path = `/api/sync/delta?book_id=${bookId}&since_seq=${since}&limit=2`
  expect((await person.get(path)).body.data.changes).toHaveLength(1)
})

test('what was deleted long ago, with its whole book or in another book stays away', async () => {
  const { bookId, record, event, push, ask, deleted, remove, restore } = await openBin()
  const [old, cleared, late] = [record(), record(), record()]
  await push(...[old, cleared, late].map((row) => event('transaction', 'CREATE', row)))
  await remove(old.id)
  await person.post(`/api/transactions/action/clear-all?book_id=${bookId}`, { password: 'correct horse' })
  // Another device deletes it, too.
  await remove(cleared.id)
  expect(idsOf(await deleted())).toEqual([old.id])
  expect((await restore(cleared.id)).status).toBe(404)

  const other = await openBin()
  expect((await other.restore(old.id)).status).toBe(404)

  const day = 24 * 60 * 60_000
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 29 * day })
  // Told once more, it is no younger.
  await remove(old.id)
  expect(idsOf(await deleted())).toEqual([old.id])
  vi.setSystemTime(Date.now() + 2 * day)
  expect(await deleted()).toEqual([])
  expect((await restore(old.id)).status).toBe(404)
  await ask('restore-all')
  expect(await deleted()).toEqual([])
})
