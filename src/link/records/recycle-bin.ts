import type { DeletedRecords, Outcome } from '@/protocol/records'
import { serverPath } from '../requests/addresses'
import { askServer, get, messageOr, patiently, post, type ServerRequest } from '../requests/ask-server'
import { bookFetch } from '../requests/book-fetch'
import { pullDeltaChanges } from '../sync/pull-changes'
import { sendWaiting } from '../sync/send-first'

/** What was deleted in the active book within the last 30 days. */
export async function fetchDeletedTransactions() {
  // Otherwise the server would not know yet what was deleted a moment ago.
  await sendWaiting()
  return askServer<DeletedRecords>(
    bookFetch,
    get('/api/transactions/deleted'),
    messageOr('获取已删除记录失败'),
  )
}

export const restoreTransaction = (id: string) =>
  restore(post(serverPath`/api/transactions/restore/${id}`), '恢复流水失败')

export const restoreAllTransactions = () =>
  restore(patiently(post('/api/transactions/restore-all')), '批量恢复失败')

async function restore(request: ServerRequest, otherwise: string) {
  const outcome = await askServer<Outcome>(bookFetch, request, messageOr(otherwise))
  void pullDeltaChanges()
  return outcome
}
