import { expect, test } from 'vitest'
import { openJournal } from '../../../journal/journal'
import { bookWith } from '../../../testing/book-with'
import { markDuplicates } from './mark-duplicates'

test('what a bank shows as a payment may be a transfer that the book has', () => {
  const leg = { type: 'TRANSFER', batch_id: 'move', business_kind: 'TRANSFER_OUT' } as const
  const { database, book } = bookWith('CNY', [['2026-05-01', '', '500', '', leg]])
  const payment = { merchant: '张三', day: '2026-05-01', kind: 'EXPENSE', amount_minor: 50_000 } as const
  expect(markDuplicates(openJournal(database, book), [payment])).toEqual(['DUPLICATE_SUSPECTED'])
})
