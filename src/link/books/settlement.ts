import type { SettleRequest } from '@/protocol/settlement'
import { ask } from '../requests/ask'
import { pullDeltaChanges } from '../sync/pull-changes'

/** How a month stands between the people of a book; without a month, the present one. */
export const fetchBookSettlement = (book_id: string, month?: string) =>
  ask('GET /api/books/:book_id/settlement', { book_id, query: { month } }, '获取AA结算报表失败')

export async function settleBook(book_id: string, body: SettleRequest) {
  const outcome = await ask('POST /api/books/:book_id/settle', { once: true, book_id, body }, '结清结算失败')
  // The server has written the record, and it arrives like those of others.
  void pullDeltaChanges()
  return outcome
}
