import type { Migration } from '@/protocol/records'
import { getActiveBookId } from '@/storage/active-book'
import { ask } from '../requests/ask'
import { LONGEST_WAIT } from '../requests/request'
import { pullDeltaChanges } from '../sync/pull-changes'
import { sendFirst } from '../sync/send-first'

/** Gives the records of a category or an account of the active book to another. */
export async function batchMigrateTransactions(body: Migration) {
  const book_id = getActiveBookId()
  await sendFirst('平移')
  const outcome = await ask('POST /api/transactions/batch-migrate', { book_id, body }, '数据迁移失败', {
    patience: LONGEST_WAIT,
  })
  void pullDeltaChanges()
  return outcome
}
