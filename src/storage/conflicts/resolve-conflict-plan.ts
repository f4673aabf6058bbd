/*
 * Carries out a confirmed plan inside one store transaction and returns a receipt. The group is
 * read again, its revision and the snapshot's age are checked, and the plan is rebuilt and
 * compared before the settlement writes anything. Then the old changes are archived and removed,
 * the server's state is written, and new events are queued on top. repairOnce wraps all this, so
 * confirming the same plan again returns the stored receipt without repeating the work.
 */
import { canonicalJson } from '@/base/canonical-json'
import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import { storedUserId } from '@/platform/app-storage'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { setAdjustmentLogState } from '../changes/adjustment-log'
import { changedLeg } from '../changes/mutate-transfer'
import { compareOutboxEvents } from '../changes/outbox-order'
import { writeProjectionIntents } from '../changes/projection-intents'
import { plainCopy } from '../plain-copy'
import {
  cursorKey,
  entryCacheKey,
  entryDraftKey,
  intentKey,
  observedKey,
  OUTBOX_SEQ,
  recoveryReceiptKey,
  requiredSeqKey,
} from '../store/meta-keys'
import type { RecoveryReceipt } from '../store/meta-values'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { buildConflictGroups, type ConflictGroup } from './conflict-groups'
import { buildConflictPlan, type ConflictPlan } from './conflict-plans'
import { repairOnce } from './recovery-receipt'

/**
 * Settles a group of refused changes as the person decided, or does nothing: the plan is made anew from what the ledger
 * holds now and must come out the same. What is taken away stays in the archive.
 */
export async function resolveConflictPlan(
  store: LocalStore,
  confirmed: ConflictPlan,
  guard = () => {},
): Promise<RecoveryReceipt> {
  const plan = plainCopy(confirmed)
  const { plan_id, book_id, user_id } = plan
  if (!plan_id || !book_id || user_id !== store.userId || storedUserId() !== store.userId) {
    throw new Failure('冲突计划的账号或账本不一致')
  }
  // Run before the transaction and again around the reads, since the signed-in account can change
  // while they are awaited. The guard lets the caller stop the work by throwing.
  const check = () => {
    guard()
    if (storedUserId() !== store.userId) throw new Failure('账号已切换')
  }
  check()

  const resolve = async (transaction: StoreTransaction) => {
    check()
    const group = await readGroup(transaction, plan)
    check()
    // A group that no longer exists gives undefined here and counts as stale, too.
    if (group?.revision !== plan.expected_revision) {
      throw staleError('冲突组已被其他标签页或同步修改，请重新读取后确认')
    }
    const newEvents = confirmedEvents(plan, group)
    // A missing cursor counts as 0. With the cursor at 42, a snapshot at 40 could put older rows
    // over newer ones, so it is refused.
    if (plan.snapshot.latest_seq < ((await transaction.meta.value(cursorKey(book_id))) ?? 0)) {
      throw staleError('恢复快照早于当前同步观察点，请重新读取云端')
    }
    // The order matters: the server's rows replace the local ones first, and queueEvents then lays
    // the new change on top. The other way round, adoption would undo the local change.
    await closeGroup(transaction, plan, group)
    if (group.entity_type === 'transaction') adoptRows(transaction, group, plan.snapshot)
    else await adoptEntries(transaction, group, plan.snapshot)
    await queueEvents(transaction, newEvents, plan)
    check()
    const new_sync_ids = newEvents.map((event) => event.sync_id)
    return { receipt_id: plan_id, replayed: false, inserted: 0, new_sync_ids }
  }

  return store.trackedTransaction(
    ['transactions', 'outbox', 'conflicts', 'meta', 'recovery_archive'],
    'readwrite',
    (transaction) =>
      repairOnce(
        transaction,
        recoveryReceiptKey(plan_id),
        signatureOf(plan),
        '相同确认标识被用于不同冲突决策，请重新准备',
        () => resolve(transaction),
      ),
  )
}

/** A new reading and a new plan cure it. */
const staleError = (message: string) => Object.assign(new Failure(message), { code: 'STALE_RECOVERY_PLAN' })

/** All that the person agreed to. */
function signatureOf(plan: ConflictPlan): string {
  // The plan_id is left out because it already forms the receipt's key. Warnings and identity are
  // left out as well, so a difference there does not count as another decision.
  const { user_id, book_id, group_key, expected_revision, decision } = plan
  const { snapshot, preview, new_events, requested_patch } = plan
  const outcome = { snapshot, preview, new_events, requested_patch }
  return canonicalJson({ user_id, book_id, group_key, expected_revision, decision, ...outcome })
}

/** The group as it is now, with the records that it concerns. */
async function readGroup(
  transaction: StoreTransaction,
  { book_id, group_key }: ConflictPlan,
): Promise<ConflictGroup | undefined> {
  const [events, reviews] = await Promise.all([
    transaction.allBy('outbox', 'book_id', book_id),
    transaction.allBy('conflicts', 'book_id', book_id),
  ])
  // Later changes win when the group is merged, so the events must be in outbox order before they
  // are grouped.
  const ordered = [...events].sort(compareOutboxEvents)
  const find = (rows: TransactionRow[] = []) =>
    buildConflictGroups(book_id, ordered, reviews, rows).find(({ key }) => key === group_key)
  // The first search, without records, tells which ids and batch to read; the second builds the
  // group again with those rows.
  const group = find()
  if (!group) return undefined
  const [legs, ...records] = await Promise.all([
    group.batch_id ? transaction.allBy('transactions', 'book_batch', [book_id, group.batch_id]) : [],
    ...group.entity_ids.map((id) => transaction.get('transactions', [book_id, id])),
  ])
  const rows = [...legs, ...records].flatMap((row) => row ?? [])
  // Legs read by batch and again by id would appear twice, so the map keeps one row for each id.
  // For a transfer whose two legs are both in the group, four rows become two.
  return find([...new Map(rows.map((row) => [row.id, row])).values()])
}

/** The events that the person confirmed, when the same ones follow from the ledger as it is now. */
function confirmedEvents(plan: ConflictPlan, group: ConflictGroup): OutboxEvent[] {
  // Rebuilding runs the checks of the group and the snapshot again. It also makes fresh random
  // ids, which is why sync_id is not compared with the rebuilt one; it must just exist and differ
  // from those of the old events.
  const rebuilt = buildConflictPlan(group, plan.snapshot, plan.decision, plan.user_id, plan.requested_patch)
  const isSameEvent = (event: OutboxEvent, index: number) => {
    const other = rebuilt.new_events[index]!
    return (
      event.sync_id &&
      !group.events.some(({ sync_id }) => sync_id === event.sync_id) &&
      event.action === other.action &&
      event.entity_type === 'transaction' &&
      event.book_id === plan.book_id &&
      canonicalJson(event.payload) === canonicalJson(other.payload)
    )
  }
  const isSame =
    canonicalJson(plan.preview) === canonicalJson(rebuilt.preview) &&
    plan.new_events.length === rebuilt.new_events.length &&
    plan.new_events.every(isSameEvent)
  if (!isSame) throw new Failure('确认计划与已验证的最终意图不一致，请重新准备')
  // The content comes from the rebuilt events; just the id and the time are those that the person
  // confirmed.
  return rebuilt.new_events.map((event, index) => {
    const { sync_id, client_timestamp } = plan.new_events[index]!
    return { ...event, sync_id, client_timestamp }
  })
}

/** Archives the group's changes and takes every trace of them out of the ledger. */
async function closeGroup(transaction: StoreTransaction, plan: ConflictPlan, group: ConflictGroup) {
  const { plan_id, book_id, group_key, decision, snapshot, preview } = plan
  const { entity_type, entity_ids, events, reviews, local_records } = group
  const now = Date.now()
  transaction.add('recovery_archive', {
    id: `resolution:${plan_id}`,
    plan_id,
    book_id,
    group_key,
    decision,
    events,
    reviews,
    before: local_records.filter((row) => entity_ids.includes(row.id)),
    snapshot,
    preview,
    created_at: now,
  })
  for (const event of events) transaction.delete('outbox', event.sync_id)
  for (const id of entity_ids) transaction.meta.delete(intentKey(book_id, entity_type, id))
  for (const review of reviews) {
    transaction.put('conflicts', {
      ...review,
      state: 'RESOLVED',
      resolved_by: plan_id,
      resolved_at: now,
      resolution: decision,
    })
  }
  await transaction.meta.raise(requiredSeqKey(book_id), snapshot.latest_seq)
  await Promise.all(events.map((event) => setAdjustmentLogState(transaction, event, 'ARCHIVED')))
}

function adoptRows(transaction: StoreTransaction, group: ConflictGroup, snapshot: RecoverySnapshot) {
  const { book_id: bookId, entity_ids } = group
  // Rows of the group and of the snapshot are deleted first, then the live ones are put back. An
  // id that the server reports missing or deleted thus disappears locally, yet its observed
  // position is recorded.
  for (const id of new Set([...entity_ids, ...snapshot.transactions.map((row) => row.id)])) {
    transaction.delete('transactions', [bookId, id])
    transaction.meta.set(observedKey(bookId, id), snapshot.latest_seq)
  }
  for (const row of liveRows(snapshot)) transaction.put('transactions', { ...row, sync_status: 'synced' })
}

/** A balance adjustment leaves the lists alone. */
async function adoptEntries(transaction: StoreTransaction, group: ConflictGroup, snapshot: RecoverySnapshot) {
  const { book_id: bookId, entity_type: kind, entity_ids } = group
  if (kind !== 'category' && kind !== 'account') return
  const key = entryCacheKey(bookId, kind)
  // A list not cached before starts at revision 1; a cached revision 4 becomes 5.
  const { revision = 0 } = (await transaction.meta.value(key)) ?? {}
  const rows = kind === 'category' ? snapshot.categories : snapshot.accounts
  transaction.meta.set(key, { rows, revision: revision + 1, observed_seq: snapshot.latest_seq })
  for (const id of entity_ids) transaction.meta.delete(entryDraftKey(bookId, kind, id))
}

async function queueEvents(transaction: StoreTransaction, events: OutboxEvent[], plan: ConflictPlan) {
  const { book_id, preview, snapshot } = plan
  let seq = (await transaction.meta.value(OUTBOX_SEQ)) ?? 0
  for (const event of events) {
    if (event.action === 'DELETE') {
      for (const id of preview.affected_ids) transaction.delete('transactions', [book_id, id])
    } else {
      // The payload carries the target's id, so for the other leg of a transfer the plain merge
      // bears that id, too. It goes to changedLeg together with the server's row, and what that
      // returns is stored.
      const changed = liveRows(snapshot).map((row) => changedLeg(row, { ...row, ...event.payload }))
      for (const row of changed) transaction.put('transactions', row)
    }
    // If the stored number is 7, the first new event gets 8; with none stored it gets 1.
    const queued = { ...event, local_seq: ++seq }
    transaction.add('outbox', queued)
    transaction.meta.set(OUTBOX_SEQ, seq)
    await writeProjectionIntents(transaction, queued)
  }
}

const liveRows = ({ transactions }: RecoverySnapshot) => transactions.filter((row) => !isDeletedRow(row))
