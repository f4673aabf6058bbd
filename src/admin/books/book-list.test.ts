import { beforeEach, expect, test } from 'vitest'
import type { AdminBookSummary } from '@/protocol/console/books'
import { findBooks, windowOf } from './book-list'
import { noteRecentBook, readRecentBooks } from './recent-books'

const KEY = 'cq_admin_recent_books:u:guest'

const book = (name: string, more: Partial<AdminBookSummary> = {}): AdminBookSummary => ({
  id: name,
  name,
  owner_username: 'lin',
  owner_role: 'user',
  tx_count: 0,
  is_collab: false,
  member_count: 1,
  ...more,
})

const BOOKS = [
  book('Home', { tx_count: 9, is_collab: true }),
  book('Garden', { owner_username: 'admin-2' }),
  book('Lake', { owner_username: '13800138000', tx_count: 1 }),
  book('Hill', { owner_username: '139****8000', tx_count: 1 }),
  book('Tokyo', { tx_count: 1, owner_nickname: 'Aunt' }),
]

test.each([
  ['all', '', 'Home Garden Lake Hill Tokyo'],
  ['all', ' 138 0013 8000', 'Lake'],
  ['all', '139 0013 8000', 'Hill'],
  ['active', '', 'Home Lake Hill Tokyo'],
  ['collab', '', 'Home'],
  ['empty', '', 'Garden'],
  ['all', ' ADMIN ', 'Garden'],
  ['active', 'aunt', 'Tokyo'],
  ['empty', 'aunt', ''],
] as const)('among %s books "%s" finds %s', (filter, typed, names) => {
  expect(
    findBooks(BOOKS, filter, typed)
      .map(({ name }) => name)
      .join(' '),
  ).toBe(names)
})

test('of a thousand books sixteen are drawn, and the list is as high as with all', () => {
  const rows = Array.from({ length: 1_000 }, (_, index) => index)
  const { drawn, before, after } = windowOf(rows, 66 * 40, 66)
  expect([drawn[0], drawn.at(-1)]).toEqual([36, 51])
  expect(before + after + drawn.length * 66).toBe(66_000)
  expect(windowOf([], 0, 66)).toEqual({ drawn: [], before: 0, after: 0 })
})

beforeEach(() => localStorage.clear())

test('the four books chosen last are remembered', () => {
  localStorage.setItem(KEY, JSON.stringify(['all', '', 'b1', 'b1', 7, 'b2', 'b3', 'b4', 'b5']))
  expect(readRecentBooks()).toEqual(['b1', 'b2', 'b3', 'b4'])
  noteRecentBook('b5')
  noteRecentBook('all')
  expect(readRecentBooks()).toEqual(['b5', 'b1', 'b2', 'b3'])
  localStorage.setItem(KEY, '{"b1"')
  expect(readRecentBooks()).toEqual([])
})
