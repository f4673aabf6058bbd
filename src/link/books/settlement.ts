import type { SettlementReport, SettleRequest } from '@/protocol/settlement'
import { serverPath, withQuery } from '../requests/addresses'
import { askServer, detailOr, get, post } from '../requests/ask-server'
import { apiFetch } from '../requests/request'

/** How a month stands between the people of a book; without a month, the present one. */
export const fetchBookSettlement = (bookId: string, month?: string) =>
  askServer<SettlementReport>(
    apiFetch,
    get(withQuery(serverPath`/api/books/${bookId}/settlement`, { month })),
    detailOr('获取AA结算报表失败'),
  )

export const settleBook = (bookId: string, settled: SettleRequest) =>
  askServer<{ message: string }>(
    apiFetch,
    post<SettleRequest>(serverPath`/api/books/${bookId}/settle`, settled),
    detailOr('结清结算失败'),
  )
