import type { Outcome } from '@/protocol/records'
import type { SettlementReport, SettleRequest } from '@/protocol/settlement'
import { serverPath, withQuery } from '../requests/addresses'
import { askServer, get, messageOr, post } from '../requests/ask-server'
import { apiFetch } from '../requests/request'
import { pullDeltaChanges } from '../sync/pull-changes'

/** How a month stands between the people of a book; without a month, the present one. */
export const fetchBookSettlement = (bookId: string, month?: string) =>
  askServer<SettlementReport>(
    apiFetch,
    get(withQuery(serverPath`/api/books/${bookId}/settlement`, { month })),
    messageOr('获取AA结算报表失败'),
  )

export async function settleBook(bookId: string, settled: SettleRequest) {
  const path = serverPath`/api/books/${bookId}/settle`
  const outcome = await askServer<Outcome>(apiFetch, post(path, settled), messageOr('结清结算失败'))
  // The server has written the record, and it arrives like those of others.
  void pullDeltaChanges()
  return outcome
}
