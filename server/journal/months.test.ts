import { expect, test } from 'vitest'
import { finishNow } from '@/base/slices'
import { bookWith } from '../testing/book-with'
import { openJournal } from './journal'
import { readMonths } from './months'

test('a record that moves to another month while the months are read is found once', () => {
  const { database, book } = bookWith('CNY', [
    ['2026-05-01', '餐饮', '5', 'moves'],
    ['2026-06-01', '餐饮', '6', 'is deleted'],
    ['2026-07-01', '餐饮', '7', 'stays'],
    ['2026-09-01', '餐饮', '9', 'changes'],
  ])
  const { listLive, listDays, write } = openJournal(database, book)
  const days = { first: '2026-01-01', last: '2026-12-31' }
  const work = readMonths(database, book.id, days, ({ first, last }) => listDays(first, last))
  // Before each month others have a turn; now two of them are read.
  for (let turn = 0; turn < 3; turn++) work.next()
  const [moving, gone, , changing] = listLive('transaction')
  write('transaction', 'UPDATE', { ...moving!, trans_date: '2026-07-02' })
  write('transaction', 'DELETE', gone!)
  work.next()
  write('transaction', 'UPDATE', { ...changing!, notes: 'has changed' })

  const months = finishNow(work).map((rows) => rows.map(({ notes }) => notes))
  expect(months).toEqual([['stays', 'moves'], ['has changed']])
})
