import { Failure } from '@/base/failure'
import { finishInSlices } from '@/base/slices'
import { withEntryNames } from '@/ledger/entry-names'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'
import { storedUserId } from '@/platform/app-storage'
import { pendingRow } from '../changes/mutate-record'
import type { RecordEvent } from '../changes/outbox-order'
import { putIntents } from '../changes/projection-intents'
import { readBookState, revisionOf } from '../conflicts/book-state'
import { repairOnce } from '../conflicts/recovery-receipt'
import { observedKey, OUTBOX_SEQ, recoveryReceiptKey, requiredSeqKey } from '../store/meta-keys'
import type { RecoveryReceipt } from '../store/meta-values'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'

/** Which old records come into a book. */
export interface LegacyRecoveryPlan {
  /** Follows from all that the plan would write: in another tab the same choice has the same name. */
  plan_id: string
  user_id: string
  book_id: string
  /** The state of this device's book on which the plan was made. */
  expected_revision: string
  /** Records that the server has and this device lacks. */
  rows: TransactionRow[]
  /** New records. */
  events: RecordEvent[]
  /** What all of them were made from. */
  material: object[]
  /** What the server had told when the plan was made. */
  server_observed_seq: number
}

/** A book's own lists. */
export interface BookEntryLists {
  accounts: AccountRow[]
  categories: CategoryRow[]
}

/** Takes the records into their book and queues the new ones, once: all of them, or none. */
export async function importRecoveryPlan(
  store: LocalStore,
  plan: LegacyRecoveryPlan,
  lists: BookEntryLists,
  guard: () => void,
): Promise<RecoveryReceipt> {
  const check = () => {
    guard()
    if (plan.user_id !== store.userId || storedUserId() !== store.userId) {
      throw new Failure('旧数据恢复计划不完整或账号不一致')
    }
  }
  check()
  return store.trackedTransaction(
    ['transactions', 'outbox', 'conflicts', 'meta', 'recovery_archive'],
    'readwrite',
    (transaction) =>
      repairOnce(
        transaction,
        recoveryReceiptKey(plan.plan_id),
        plan.plan_id,
        '同一恢复标识的内容发生变化，请重新检测并确认',
        async () => {
          await assertUnchanged(transaction, plan)
          check()
          mirrorRows(transaction, plan)
          await queueEvents(transaction, plan, lists)
          archive(transaction, plan)
          await transaction.meta.raise(requiredSeqKey(plan.book_id), plan.server_observed_seq)
          check()
          const new_sync_ids = plan.events.map(({ sync_id }) => sync_id)
          return { receipt_id: plan.plan_id, replayed: false, inserted: new_sync_ids.length, new_sync_ids }
        },
      ),
  )
}

/** With the book as it was when the plan was made, none of its records can be here already, or wait for an answer. */
async function assertUnchanged(
  transaction: StoreTransaction,
  { book_id, expected_revision }: LegacyRecoveryPlan,
) {
  const state = await readBookState(transaction, book_id)
  const revision = await finishInSlices(revisionOf(state, book_id), () => transaction.pause())
  if (revision === expected_revision) return
  throw new Failure('目标账本本地状态已改变，请重新检测旧数据再确认', { code: 'STALE_RECOVERY_PLAN' })
}

function mirrorRows(transaction: StoreTransaction, { rows, server_observed_seq }: LegacyRecoveryPlan) {
  for (const row of rows) {
    transaction.add('transactions', { ...row, sync_status: 'synced' })
    const key = observedKey(row.book_id, row.id)
    transaction.meta.put({ key, value: server_observed_seq, row_version: row.version })
  }
}

async function queueEvents(
  transaction: StoreTransaction,
  { events }: LegacyRecoveryPlan,
  { accounts, categories }: BookEntryLists,
) {
  let seq = (await transaction.meta.value(OUTBOX_SEQ)) ?? 0
  for (const event of events) {
    const payload = withEntryNames(
      event.payload,
      categories.find(({ id }) => id === event.payload.category_id),
      accounts.find(({ id }) => id === event.payload.account_id),
    )
    const row = pendingRow(payload, 1)
    const queued = { ...event, payload, local_seq: ++seq }
    transaction.add('transactions', row)
    transaction.add('outbox', queued)
    putIntents(transaction, queued, new Map([[row.id, row]]))
  }
  transaction.meta.set(OUTBOX_SEQ, seq)
}

function archive(
  transaction: StoreTransaction,
  { plan_id, book_id, rows, events, material }: LegacyRecoveryPlan,
) {
  const id = `import:${plan_id}`
  transaction.add('recovery_archive', { id, book_id, rows, events, material, created_at: Date.now() })
}
