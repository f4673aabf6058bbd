import type { Outcome } from '@/protocol/records'
import { getActiveBookId } from '@/storage/active-book'
import { ask } from '../requests/ask'
import { LONGEST_WAIT } from '../requests/request'
import { pullDeltaChanges } from '../sync/pull-changes'
import { sendWaiting } from '../sync/send-first'

/** What was deleted in the active book within the last 30 days. */
export async function fetchDeletedTransactions() {
  const book_id = getActiveBookId()
  // Otherwise the server would not know yet what was deleted a moment ago.
  await sendWaiting()
  return ask('GET /api/transactions/deleted', { book_id }, '获取已删除记录失败')
}

export const restoreTransaction = (record: string) =>
  bringBack(
    ask('POST /api/transactions/restore/:record', { book_id: getActiveBookId(), record }, '恢复流水失败'),
  )

export const restoreAllTransactions = () =>
  bringBack(
    ask('POST /api/transactions/restore-all', { book_id: getActiveBookId() }, '批量恢复失败', {
      patience: LONGEST_WAIT,
    }),
  )

async function bringBack(restored: Promise<Outcome>) {
  const outcome = await restored
  void pullDeltaChanges()
  return outcome
}
