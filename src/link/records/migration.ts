import type { Migration, Outcome } from '@/protocol/records'
import { askServer, messageOr, patiently, post } from '../requests/ask-server'
import { bookFetch } from '../requests/book-fetch'
import { pullDeltaChanges } from '../sync/pull-changes'
import { sendFirst } from '../sync/send-first'

/** Gives the records of a category or an account of the active book to another. */
export async function batchMigrateTransactions(migration: Migration) {
  await sendFirst('平移')
  const request = patiently(post<Migration>('/api/transactions/batch-migrate', migration))
  const outcome = await askServer<Outcome>(bookFetch, request, messageOr('数据迁移失败'))
  void pullDeltaChanges()
  return outcome
}
