import { canonicalJson } from '@/base/canonical-json'
import { Failure } from '@/base/failure'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import type { LocalBookState } from '../conflicts/book-state'
import { repairOnce } from '../conflicts/recovery-receipt'
import { makeRoomForImages } from '../store/attachments'
import { cursorKey, observedKey, recoveryReceiptKey } from '../store/meta-keys'
import type { LocalAttachment } from '../store/schema'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { hasOpenMatters, keptNumber } from './open-matters'
import { readUnchanged, restoreCheck, type RestorePlan } from './restore-plan'

/** Which pictures of a package come back, for records that the server has. */
export interface HistoricalAttachmentsPlan extends RestorePlan {
  id: string
  /** Each names those of its pictures that come back. */
  rows: (Pick<TransactionRow, 'book_id' | 'images'> & { id: string })[]
  attachments: LocalAttachment[]
}

export interface RestoredAttachments {
  digests: string[]
  /** True when they had come back before, and nothing was done now. */
  replayed: boolean
}

/** Keeps the pictures of a plan, to be sent like any others. Nothing else of the book changes. */
export async function restoreHistoricalAttachments(
  store: LocalStore,
  plan: HistoricalAttachmentsPlan,
  guard: () => void,
): Promise<RestoredAttachments> {
  const { id, rows, attachments } = plan
  const check = restoreCheck(store, plan, guard, '凭证核验已过期，请重新核验')
  check()

  const restore = async (transaction: StoreTransaction) => {
    const state = await readUnchanged(transaction, plan, '本机账本在预览后已改变，请重新核验凭证')
    assertHistoricalAttachmentState(state, plan)
    await makeRoomForImages(transaction, attachments, '恢复后本机凭证超过 100MB 上限，请先保留备份并清理空间')
    check()
    for (const image of attachments) transaction.put('local_attachments', image)
    const digests = attachments.map(({ digest }) => digest)
    transaction.add('recovery_archive', {
      id: `historical-attachments:${id}`,
      book_id: plan.book_id,
      original_events: plan.original_events,
      evidence: plan.evidence,
      attachment_digests: digests,
      created_at: Date.now(),
    })
    return { digests, replayed: false }
  }
  return store.trackedTransaction(
    ['transactions', 'outbox', 'conflicts', 'meta', 'recovery_archive', 'local_attachments'],
    'readwrite',
    (transaction) =>
      repairOnce(
        transaction,
        recoveryReceiptKey<RestoredAttachments>(id),
        canonicalJson(rows),
        '同一凭证计划内容已改变',
        () => restore(transaction),
      ),
  )
}

/** Refuses as long as this device holds something in the book, or of these records, that the server may not know yet. */
export function assertHistoricalAttachmentState(
  state: LocalBookState,
  { book_id, rows, evidence }: HistoricalAttachmentsPlan,
) {
  if (state.events.length || hasOpenMatters(state, book_id)) {
    throw new Failure('当前账本仍有待处理操作或冲突，请先核对后恢复历史凭证')
  }
  const { latest_seq, transactions } = evidence.snapshot
  const versions = new Map(transactions.map((row) => [row.id, row.version ?? 0]))
  const concerned = new Set(rows.map(({ id }) => id))
  const observed = new Set<string>(rows.map(({ id }) => observedKey(book_id, id)))
  const isAhead =
    keptNumber(state, cursorKey(book_id)) > latest_seq ||
    state.meta.some(({ key, value }) => observed.has(key) && value > latest_seq) ||
    state.rows
      .filter(({ id }) => concerned.has(id))
      .some(
        (row) =>
          row.sync_status !== 'synced' ||
          isDeletedRow(row) ||
          (row.version ?? 0) > (versions.get(row.id) ?? 0),
      )
  if (isAhead) throw new Failure('本机流水状态领先或尚未同步，请重新核对历史凭证')
}
