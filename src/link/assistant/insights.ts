import type { RecurringBillPatch, RecurringBillRequest } from '@/protocol/recurring-bills'
import { getActiveBookId } from '@/storage/active-book'
import { ask } from '../requests/ask'

/** How the month goes. */
export const fetchInsights = (book_id: string) =>
  ask('GET /api/v1/insights', { book_id }, '没有读到本月的消费节律')

export const fetchRecurringBills = (book_id: string) =>
  ask('GET /api/v1/subscriptions', { book_id }, '没有读到周期账单')

export const fetchRecurringBillQuota = () =>
  ask('GET /api/v1/subscriptions/quota', { book_id: getActiveBookId() }, '没有读到剩余的挖掘次数')

/** Looks for charges that return among the records of the book. */
export const detectRecurringBills = (book_id: string) =>
  ask('POST /api/v1/subscriptions/ai-detect', { book_id, body: { book_id } }, 'AI 智能挖掘周期账单失败')

// Each change gives the bill as it stands afterwards.

export async function createRecurringBill(body: RecurringBillRequest) {
  const sent = { once: true, book_id: body.book_id, body } as const
  return (await ask('POST /api/v1/subscriptions', sent, '创建周期账单失败')).data
}

export async function updateRecurringBill(id: string, body: RecurringBillPatch) {
  const sent = { book_id: getActiveBookId(), id, body }
  return (await ask('PATCH /api/v1/subscriptions/:id', sent, '更新周期账单失败')).data
}

/** A bill that can't be deleted is at least no longer followed. */
export async function deleteRecurringBill(id: string) {
  const book_id = getActiveBookId()
  const body: RecurringBillPatch = { action: 'cancel' }
  await ask('DELETE /api/v1/subscriptions/:id', { book_id, id }, '').catch(() =>
    ask('PATCH /api/v1/subscriptions/:id', { book_id, id, body }, '删除周期账单失败'),
  )
}
