import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { appLocked } from '@/platform/app-lock'
import { listen } from '@/platform/events'
import { getSyncCursor } from '@/storage/intake'
import { listBookRows } from '@/storage/views'
import { refusalTo } from '../books/change-book'
import { createCategory } from '../metadata/edit-entry-metadata'
import { getCachedCategories } from '../metadata/entry-metadata'
import { pullDeltaChanges } from './pull-changes'
import { emptyDevice, signInHere } from '../test-household'
import { lineCut, startSyncServer } from './test-sync-server'

const record = (seq: number) => ({
  seq,
  entity_type: 'transaction',
  entity_id: `r${seq}`,
  action: 'CREATE',
  payload: {
    id: `r${seq}`,
    book_id: 'book-1',
    type: 'EXPENSE',
    amount: '1.00',
    amount_minor: 100,
    currency: 'CNY',
    trans_date: '2024-05-06',
    version: 1,
  },
})

let server: ReturnType<typeof startSyncServer>
const applied = vi.fn()
listen('sync:delta_applied', ({ detail }) => applied(detail))

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  applied.mockClear()
  emptyDevice()
  await signInHere()
  server = startSyncServer()
})

afterEach(() => void vi.restoreAllMocks())

test('changes come page by page, at most twenty pages at a time', async () => {
  server.pageSize = 1
  for (let seq = 1; seq <= 25; seq++) server.feed.push(record(seq))
  expect(await pullDeltaChanges()).toEqual({ count: 20, latest_seq: 20, completed: false })
  expect(await pullDeltaChanges()).toEqual({ count: 5, latest_seq: 25, completed: true })
  expect(await pullDeltaChanges()).toEqual({ count: 0, latest_seq: 25, completed: true })
  expect(listBookRows()).toHaveLength(25)
  expect(applied.mock.calls).toEqual([[{ count: 20, latest_seq: 20 }], [{ count: 5, latest_seq: 25 }]])
})

test('what came before the line broke is kept and shown', async () => {
  server.pageSize = 1
  server.feed.push(record(1), record(2))
  server.interrupt = ({ query }) => (query.since_seq === '1' ? lineCut() : undefined)
  expect(await pullDeltaChanges()).toEqual({ count: 1, latest_seq: 1, completed: false })
  expect(applied).toHaveBeenCalledExactlyOnceWith({ count: 1, latest_seq: 1 })
})

test.each([
  ['nothing', {}],
  ['another book', { data: { book_id: 'book-2', changes: [], latest_seq: 9, has_more: false } }],
  [
    'more to come without an end',
    { data: { book_id: 'book-1', changes: [], latest_seq: 0, has_more: true } },
  ],
])('a page that holds %s ends the run', async (_, page) => {
  server.interrupt = ({ path }) => (path.endsWith('delta') ? page : undefined)
  expect(await pullDeltaChanges()).toMatchObject({ completed: false })
  expect(server.paths().filter((path) => path === 'delta')).toHaveLength(1)
  expect(getSyncCursor()).toBe(0)
})

test('a word about the members is not passed over before the device knows what each may do now', async () => {
  server.feed.push({
    seq: 1,
    entity_type: 'member',
    entity_id: 'user-1',
    action: 'UPDATE',
    payload: { id: 'user-1', book_id: 'book-1' },
  })
  server.answers['GET /api/books'] = lineCut
  expect(await pullDeltaChanges()).toMatchObject({ latest_seq: 0, completed: false })
  server.answers['GET /api/books'] = () => [{ id: 'book-1', rights: { add: false } }]
  expect(await pullDeltaChanges()).toMatchObject({ latest_seq: 1, completed: true })
  expect(refusalTo('add')).toBe('没有在这个账本记账的权限')
})

test('a locked application asks nothing', async () => {
  appLocked.value = true
  expect(await pullDeltaChanges()).toEqual({ count: 0, latest_seq: 0, completed: false })
  expect(server.sent).toEqual([])
})

const names = () => getCachedCategories().map(({ name }) => name)

describe('without the whole list of categories nothing is up to date', () => {
  const food = { id: 'c1', book_id: 'book-1', name: '餐饮', type: 'EXPENSE', sort_order: 1 }
  const pets = { ...food, id: 'c2', name: '宠物', sort_order: 2 }

  async function listArrivesLate() {
    server.categories = [food]
    server.interrupt = ({ path }) => (path === '/api/categories' ? lineCut() : undefined)
    expect(await pullDeltaChanges()).toMatchObject({ latest_seq: 0, completed: false })
    server.interrupt = undefined
    expect(await pullDeltaChanges()).toMatchObject({ completed: true })
  }

  test('also when none has changed', async () => {
    await listArrivesLate()
    expect(names()).toEqual(['餐饮'])
  })

  test('also when one has changed', async () => {
    server.feed.push({ seq: 1, entity_type: 'category', entity_id: 'c2', action: 'CREATE', payload: pets })
    await listArrivesLate()
    expect(names()).toEqual(['餐饮', '宠物'])
  })

  test('also when one was made here', async () => {
    await createCategory({ name: '猫粮', type: 'EXPENSE', sort_order: 3 })
    await listArrivesLate()
    expect(names()).toEqual(['餐饮', '猫粮'])
  })

  test('also when an older install has left a copy', async () => {
    localStorage.setItem('cq_cached_categories_ALL:u:user-1:b:book-1', JSON.stringify([pets]))
    await listArrivesLate()
    expect(names()).toEqual(['餐饮'])
  })
})
