/*
 * Tests how readAudit lists records, on books filled for each test. One helper runs the sliced
 * reading to its end at once, the other follows the cursor from page to page. The first test is
 * about order, filters, transfers and a cursor that must hold while records change; the second is
 * about search across books, counted pages and what stays hidden while locked.
 */
import { expect, test } from 'vitest'
import { finishNow } from '@/base/slices'
import type { AuditQuestion } from '@/protocol/console/audit'
import { listMemberships } from '../../books/books'
import { createBook } from '../../books/new-book'
import type { Database } from '../../database/database'
import { openJournal } from '../../journal/journal'
import { addUser } from '../../people/users'
import { bookRecords } from '../../records/book-records'
import { bookWith, type Line } from '../../testing/book-with'
import { readAudit } from './read-audit'

/**
 * The extra fields that make a line one leg of a transfer. Legs with the same batch belong
 * together.
 */
const leg = (batch: string, kind: 'TRANSFER_OUT' | 'TRANSFER_IN' | 'SETTLEMENT_IN'): Line[4] => ({
  type: 'TRANSFER',
  batch_id: batch,
  business_kind: kind,
})

/**
 * Unlocked unless told otherwise, so a test of the masks has to pass false.
 */
const ask = (database: Database, question: AuditQuestion = {}, isUnlocked = true) =>
  finishNow(readAudit(database, question, isUnlocked))

/**
 * With one record a page, every step depends on the cursor, so a record lost or repeated at a
 * page's edge would show in the list.
 */
function readOn(database: Database, question: AuditQuestion = {}) {
  const seen: string[] = []
  let cursor: string | undefined
  do {
    const page = ask(database, { ...question, page_size: 1, cursor })
    seen.push(...page.items.map(({ notes }) => notes))
    cursor = page.next_cursor
  } while (cursor)
  return seen
}

test('page by page every record comes once, the newest day first, and a transfer with both accounts', () => {
  const { database, book } = bookWith('CNY', [
    ['2026-05-01', '餐饮', '3', 'a'],
    ['2026-05-03', '工资', '+5', 'c'],
    ['2026-05-02', '', '7', 'moved', leg('one', 'TRANSFER_OUT')],
    ['2026-05-02', '', '7', 'moved', leg('one', 'TRANSFER_IN')],
    ['2026-04-30', '', '2', 'paid back', leg('two', 'SETTLEMENT_IN')],
    ['2026-05-04', '', '100', 'opening', { is_initial: 1 }],
  ])
  // The two legs of 2 May appear once. 'paid back' is listed although it is an incoming leg,
  // because its batch has no outgoing one, and 'opening' is left out as an opening balance.
  expect(readOn(database)).toEqual(['c', 'moved', 'a', 'paid back'])
  expect(readOn(database, { tx_type: 'TRANSFER' })).toEqual(['moved', 'paid back'])
  expect(readOn(database, { start_date: '2026-05-01', end_date: '2026-05-02' })).toEqual(['moved', 'a'])

  // The backreference demands the same account name on both sides of the arrow.
  expect(ask(database).items[1]!.account_name).toMatch(/^(.+) → \1$/)

  // What was shown last is deleted, and something newer comes: neither moves what follows.
  const { items, next_cursor } = ask(database, { page_size: 1 })
  // The cursor holds the day and id of 'c', not a count, so reading goes on below that place even
  // with 'c' gone; 'new' on 9 May lies above it.
  openJournal(database, book).write('transaction', 'DELETE', { id: items[0]!.id, book_id: book.id } as never)
  bookRecords(database, book, [
    { type: 'EXPENSE', amount: '1', trans_date: '2026-05-09', account_id: null, notes: 'new' },
  ])
  const rest = ask(database, { cursor: next_cursor }).items
  expect(rest.map(({ notes }) => notes)).toEqual(['moved', 'a', 'paid back'])
  expect(() => ask(database, { cursor: 'elsewhere' })).toThrow('检索位置无效')
})

test('one record is found among those of all books, and they are counted when that is asked for', () => {
  // These lie on 10 to 18 May, all newer than the record of 1 January, so a search has to go
  // through all 450, more than two portions of 200, to reach it.
  const { database, book } = bookWith(
    'CNY',
    Array.from({ length: 450 }, (_, index): Line => [`2026-05-${10 + (index % 9)}`, '餐饮', '1']),
  )
  const aunt = addUser(database, { phone: '13900000002', password: '' })
  createBook(database, aunt.id, { name: '我的账本', currency: 'JPY' })
  const [other] = listMemberships(database, aunt.id)
  const category = openJournal(database, other!).listLive('category')[0]!
  const [id] = bookRecords(database, other!, [
    {
      type: 'EXPENSE',
      currency: 'JPY',
      amount: '1200',
      trans_date: '2026-01-01',
      account_id: null,
      category_id: category.id,
      notes: 'An Umbrella',
      tags: ['Rain'],
    },
  ])
  // Renamed after the record was written, so search and row must both use the present name.
  openJournal(database, other!).write('category', 'UPDATE', { ...category, name: '雨天' })

  const row = {
    id,
    amount: 1200,
    currency: 'JPY',
    category_name: '雨天',
    notes: 'An Umbrella',
    tags: ['Rain'],
    book_name: '尾号0002的账本',
  }
  // In turn: notes in another case with blanks around, a tag, the new category name, and the
  // beginning of the id.
  for (const keyword of [' umbrella ', 'rain', '雨天', id!.slice(0, 8)]) {
    const { items, has_more, total } = ask(database, { keyword })
    expect(items, keyword).toEqual([expect.objectContaining(row)])
    expect([has_more, total]).toEqual([false, undefined])
  }
  // 451 records in pages of 100 make 5 pages; the fifth skips 400 and holds the last 51.
  expect(ask(database, { pagination: 'page', page: 5, page_size: 100 })).toMatchObject({
    total: 451,
    total_is_exact: true,
    total_pages: 5,
    has_more: false,
    items: { length: 51 },
  })
  expect(ask(database, { pagination: 'page', book_id: book.id }).total).toBe(450)

  // While locked a keyword would tell what the masks hide.
  const masked = ask(database, { keyword: 'umbrella', book_id: other!.id, start_date: '2026-01-01' }, false)
  // The keyword is dropped while locked, so even one that matches nothing brings a full page of
  // 20.
  expect(ask(database, { keyword: 'no such thing' }, false).items).toHaveLength(20)
  expect(masked).toMatchObject({ is_masked: true, items: [{ id, amount: '¥ ····', notes: '····' }] })
  expect(JSON.stringify(masked)).not.toMatch(/1200|Umbrella|Rain/)
})
