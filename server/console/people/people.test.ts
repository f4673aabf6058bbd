import { expect, test, vi } from 'vitest'
import { finishNow } from '@/base/slices'
import { twoDigits } from '@/ledger/calendar'
import type { PeopleQuestion } from '@/protocol/console/people'
import { createBook } from '../../books/new-book'
import { addUser } from '../../people/users'
import { bookWith, type Line } from '../../testing/book-with'
import { findPeople } from './find-people'
import { readDashboard } from './read-dashboard'

vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-31T20:00:00Z') })

const MAY: Line[] = [
  ['2026-05-31', '餐饮', '30', 'noodles'],
  ['2026-05-01', '交通', '10.10'],
  ['2026-05-20', '工资', '+5000'],
  ...[2, 3, 4, 5].map((day): Line => [`2026-05-${twoDigits(day)}`, '餐饮', '0.10']),
  ['2026-05-06', '', '900', '', { type: 'TRANSFER' }],
  ['2026-05-07', '', '900', '', { is_initial: 1 }],
]

test('people are found by name, and by a phone number only if it is typed whole or shown', () => {
  const { database, book } = bookWith('CNY', [...MAY, ['2025-01-01', '餐饮', '1']])
  createBook(database, book.user_id, { name: 'Tokyo', currency: 'JPY' })
  const { id } = addUser(database, { phone: '13900000002', password: '' })
  database.run(`UPDATE users SET nickname = 'Grandma' WHERE id = ?`, id)
  addUser(database, { phone: 'lin', password: '', role: 'admin' })

  const find = (question: PeopleQuestion, isUnlocked = false) =>
    finishNow(findPeople(database, question, isUnlocked)).items.map(({ username }) => username)
  expect(find({})).toEqual(['138****0000', '139****0002', 'lin'])
  expect(find({ keyword: 'grand' })).toEqual(['139****0002'])
  expect(find({ keyword: '1390000' })).toEqual([])
  expect(find({ keyword: '13900000002' })).toEqual(['139****0002'])
  expect(find({ keyword: '1390000' }, true)).toEqual(['13900000002'])
  expect(find({ keyword: 'li', role: 'admin' })).toEqual(['lin'])
  expect(find({ role: 'sub' })).toEqual([])
  expect(find({ status: '0' })).toEqual([])
  const setStatus = 'UPDATE users SET status = ? WHERE phone = ?'
  database.run(setStatus, 0, '13900000002')
  database.run(setStatus, -1, '13800000000')
  expect(find({ status: '0' })).toEqual(['138****0000', '139****0002'])
  expect(find({ status: '-1' })).toEqual(['138****0000'])
  expect(find({ status: '1' })).toEqual(['lin'])

  const { items, ...page } = finishNow(findPeople(database, { page: 9, page_size: 2 }, true))
  expect(page).toMatchObject({ total: 3, page: 2, total_pages: 2 })
  expect(items).toHaveLength(1)
  const [owner] = finishNow(findPeople(database, {}, true)).items
  expect(owner).toMatchObject({ book_count: 2, tx_count: 10, total_spent: 41.5, ai_points: 100_000 })
})

test('the month of a person holds what their charts tell, and masked only five of its records', async () => {
  const { database, book } = bookWith('CNY', [
    ...MAY,
    ['2026-04-30', '餐饮', '77'],
    ['2026-06-01', '餐饮', '88'],
  ])
  const read = async (isUnlocked: boolean, month?: string) =>
    (await readDashboard(database, book.user_id, { month }, isUnlocked)).overview

  const clear = await read(true, '2026-05')
  expect(clear).toMatchObject({
    month_income: 5000,
    month_expense: 40.5,
    month_balance: 4959.5,
    recent_locked: false,
    locked_count: 0,
    categories_breakdown: [
      { name: '餐饮', percentage: 75.1 },
      { name: '交通', percentage: 24.9 },
    ],
  })
  expect(clear.recent_transactions.map(({ trans_date }) => Number(trans_date.slice(8)))).toEqual([
    31, 20, 5, 4, 3, 2, 1,
  ])

  const masked = await read(false, '2026-05')
  expect(masked).toMatchObject({ month_balance: '¥ ····', recent_locked: true, locked_count: 2 })
  expect(masked.recent_transactions).toHaveLength(5)
  expect(masked.categories_breakdown).toEqual(clear.categories_breakdown)
  expect(JSON.stringify(masked)).not.toMatch(/noodles|5000|40\.5/)

  // In China the next month has begun.
  expect((await read(true)).month_expense).toBe(88)
  await expect(readDashboard(database, 'nobody', { month: '2026-05' }, true)).rejects.toThrow(
    '没有找到这位用户',
  )
})
