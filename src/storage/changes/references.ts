/*
 * Looks up each category and account that a record or adjustment names, in its draft and in the
 * cached list of its kind. It throws when one is gone, which makes `mutateInTransaction` fail
 * before the event is numbered or added to the outbox.
 */
import { Failure } from '@/base/failure'
import { entryCacheKey, entryDraftKey } from '../store/meta-keys'
import type { StoreTransaction } from '../store/store-transaction'
import { isWholeList } from './entry-lists'
import { namedEntries, type FinancialEvent, type NamedEntry } from './outbox-order'

/** Refuses a record or an adjustment that names a category or account which is gone. */
export async function checkReferences(transaction: StoreTransaction, event: FinancialEvent) {
  await Promise.all(namedEntries(event).map((entry) => checkReference(transaction, event.book_id, entry)))
}

async function checkReference(transaction: StoreTransaction, bookId: string, { kind, id }: NamedEntry) {
  const [draft, cache] = await Promise.all([
    transaction.meta.value(entryDraftKey(bookId, kind, id)),
    transaction.meta.value(entryCacheKey(bookId, kind)),
  ])
  if (draft?.row.is_deleted) throw new Failure('所选资料正在删除，请重新选择；输入的账目尚未保存')
  // A draft that is not deleted is enough, even if the list lacks the id. A list that
  // `isWholeList` does not accept proves nothing by a gap, so the entry passes.
  if (draft || !isWholeList(cache) || cache.rows.some((row) => row.id === id)) return
  throw new Failure('所选分类或账户已不存在，请重新选择')
}
