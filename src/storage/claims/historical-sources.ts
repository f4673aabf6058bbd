import { Failure } from '@/base/failure'
import type { LocalBookState } from '../conflicts/book-state'
import { cursorKey, sourceKey } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import type { OfflineRecoveryEvidence } from './evidence'
import { hasOpenMatters, keptNumber } from './open-matters'
import { readUnchanged, restoreCheck, type RestorePlan } from './restore-plan'
import { verifySourceReceipts, type SourceReceipt } from './sources'

/** Which receipts of automatic records come back, for records that the server has. */
export interface HistoricalSourcesPlan extends RestorePlan {
  receipts: SourceReceipt[]
}

export interface RestoredSources {
  count: number
  /** True when all of them were here, and nothing was done now. */
  replayed: boolean
}

/** Keeps the receipts that this device lacks. No plan is switched on by it, and no record made. */
export async function restoreHistoricalSources(
  store: LocalStore,
  plan: HistoricalSourcesPlan,
  guard: () => void,
): Promise<RestoredSources> {
  const { package_digest, book_id, receipts } = plan
  const check = restoreCheck(store, plan, guard, '自动来源核验已过期或账号已切换')
  check()

  return store.trackedTransaction(
    ['transactions', 'outbox', 'conflicts', 'meta', 'recovery_archive'],
    'readwrite',
    async (transaction) => {
      const known = await Promise.all(receipts.map(({ key }) => transaction.meta.record(key)))
      const missing = receipts.filter((_, index) => !known[index])
      if (!missing.length) return { count: receipts.length, replayed: true }

      const state = await readUnchanged(transaction, plan, '本机账本在预览后已变化，请重新核验自动来源')
      assertHistoricalSourcesState(state, plan)
      check()
      for (const receipt of missing) transaction.meta.put(receipt)
      transaction.put('recovery_archive', {
        id: `historical-sources:${book_id}:${package_digest}`,
        book_id,
        original_events: plan.original_events,
        evidence: plan.evidence,
        source_receipts: receipts,
        created_at: Date.now(),
      })
      return { count: receipts.length, replayed: false }
    },
  )
}

/** Accepts the receipts when they are sound, and the server has the record of each. */
export async function verifyHistoricalSources({ book_id, receipts, evidence }: HistoricalSourcesPlan) {
  const { book, capabilities } = evidence.snapshot
  if (book.id !== book_id || !capabilities.add) throw new Failure('自动来源身份、数量或账本权限不完整')
  if (provenReceipts(receipts, evidence).length < receipts.length) {
    throw new Failure('云端缺少同一自动来源的历史事实，不能猜测去重凭据')
  }
  const asCreated = receipts.map(({ value }) => ({ action: 'CREATE' as const, payload: value }))
  await verifySourceReceipts(asCreated, receipts)
}

/** Those of which the server has the record, deleted or not. Of one that was cleared away it no longer knows the origin. */
export function provenReceipts(receipts: SourceReceipt[], { snapshot }: OfflineRecoveryEvidence) {
  const stored = new Map(snapshot.transactions.map((row) => [row.id, row]))
  return receipts.filter(({ value }) => {
    const row = stored.get(value.id)
    return row !== undefined && sourceKey(row) === sourceKey(value)
  })
}

export function assertHistoricalSourcesState(
  state: LocalBookState,
  { book_id, receipts, evidence }: HistoricalSourcesPlan,
) {
  const isAhead = keptNumber(state, cursorKey(book_id)) > evidence.snapshot.latest_seq
  if (state.events.length || hasOpenMatters(state, book_id) || isAhead) {
    throw new Failure('本机仍有待处理操作或较新同步事实，请先核对')
  }
  const ids = new Map(receipts.map(({ key, value }) => [key, value.id]))
  if (state.meta.some(({ key, value }) => ids.has(key) && ids.get(key) !== value.id)) {
    throw new Failure('本机来源去重凭据与原材料不一致，未覆盖')
  }
}
