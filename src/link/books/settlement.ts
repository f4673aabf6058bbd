import type { SettlementReport, SettleRequest } from '@/protocol/settlement'
import { askServer, detailOr, get, post } from '../requests/ask-server'
import { apiFetch } from '../requests/request'

const bookPath = (bookId: string) => `/api/books/${encodeURIComponent(bookId)}`

/** How a month stands between the people of a book; without a month, the present one. */
export function fetchBookSettlement(bookId: string, month?: string): Promise<SettlementReport> {
  const question = month ? `?${new URLSearchParams({ month })}` : ''
  const path = `${bookPath(bookId)}/settlement${question}`
  return askServer(apiFetch, get(path), detailOr('获取AA结算报表失败'))
}

export const settleBook = (bookId: string, settled: SettleRequest) =>
  askServer<{ message: string }>(
    apiFetch,
    post(`${bookPath(bookId)}/settle`, settled),
    detailOr('结清结算失败'),
  )
