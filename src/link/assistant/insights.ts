import type { SpendingInsights } from '@/protocol/insights'
import type {
  BillDetection,
  BillDetectionRequest,
  RecurringBill,
  RecurringBillChanged,
  RecurringBillPatch,
  RecurringBillQuota,
  RecurringBillRequest,
  RecurringBills,
} from '@/protocol/recurring-bills'
import { serverPath, withQuery } from '../requests/addresses'
import { askServer, detailOr, get, PATIENCE, post, remove } from '../requests/ask-server'
import { bookFetch } from '../requests/book-fetch'

/** How the month goes. */
export const fetchInsights = (bookId: string) =>
  askServer<SpendingInsights>(
    bookFetch,
    get(withQuery('/api/v1/insights', { book_id: bookId })),
    detailOr('没有读到本月的消费节律'),
  )

export const fetchRecurringBills = (bookId: string) =>
  askServer<RecurringBills>(
    bookFetch,
    get(withQuery('/api/v1/subscriptions', { book_id: bookId })),
    detailOr('没有读到周期账单'),
  )

export const fetchRecurringBillQuota = () =>
  askServer<RecurringBillQuota>(
    bookFetch,
    get('/api/v1/subscriptions/quota'),
    detailOr('没有读到剩余的挖掘次数'),
  )

/** Looks for charges that return among the records of the book. */
export const detectRecurringBills = (bookId: string) =>
  askServer<BillDetection>(
    bookFetch,
    post<BillDetectionRequest>('/api/v1/subscriptions/ai-detect', { book_id: bookId }),
    detailOr('AI 智能挖掘周期账单失败'),
  )

export const createRecurringBill = (bill: RecurringBillRequest) =>
  changed(post<RecurringBillRequest>('/api/v1/subscriptions', bill), '创建周期账单失败')

export const updateRecurringBill = (id: string, body: RecurringBillPatch) =>
  changed({ path: billPath(id), method: 'PATCH', body }, '更新周期账单失败')

/** A bill that can't be deleted is at least no longer followed. */
export async function deleteRecurringBill(id: string) {
  const { path, method } = remove(billPath(id))
  if ((await bookFetch(path, { method, signal: AbortSignal.timeout(PATIENCE) })).ok) return
  const body: RecurringBillPatch = { action: 'cancel' }
  await changed({ path, method: 'PATCH', body }, '删除周期账单失败')
}

/** Gives the bill as it stands after the change. */
async function changed(request: Parameters<typeof askServer>[1], otherwise: string): Promise<RecurringBill> {
  return (await askServer<RecurringBillChanged>(bookFetch, request, detailOr(otherwise))).data
}

const billPath = (id: string) => serverPath`/api/v1/subscriptions/${id}`
