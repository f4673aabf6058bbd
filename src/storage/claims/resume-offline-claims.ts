/*
 * Takes the changes that the server never received from a lost device's package into this device's
 * outbox. The plan is not taken at its word: its chains are worked out anew from the original
 * events and the evidence, and must yield the same events. One transaction then compares the local
 * state with the plan, stores files and receipts, queues the events, writes the rows and archives
 * the material. The guard and the expiry are checked again between these steps, because each wait
 * leaves time for a switch of user or book.
 */
import { canonicalJson } from '@/base/canonical-json'
import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { RIGHTS } from '@/ledger/rights'
import { withTransferLegEvents } from '../changes/fingerprints'
import { compareOutboxEvents } from '../changes/outbox-order'
import { writeProjectionIntents } from '../changes/projection-intents'
import { repairOnce } from '../conflicts/recovery-receipt'
import { makeRoomForImages } from '../store/attachments'
import { claimedEventKey, observedKey, offlineClaimKey, OUTBOX_SEQ, requiredSeqKey } from '../store/meta-keys'
import type { OfflineClaimReceipt } from '../store/meta-values'
import type { LocalAttachment, MetaRecord } from '../store/schema'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { planResumeChains } from './chains/plan-resume-chains'
import { basesOf, type ResumeChain } from './chains/resume-chain'
import { assertResumeState } from './chains/resume-state'
import { collectSourceCreates } from './chains/source-creates'
import { readUnchanged, restoreCheck, type RestorePlan } from './restore-plan'
import { verifySourceReceipts, type SourceReceipt } from './sources'
import { verifyAttachmentFiles } from './vouchers'

/** What goes on of the changes that a lost device had packed. */
export interface OfflineClaimPlan extends RestorePlan {
  currency: string
  /** Those that the server never received. */
  events: OutboxEvent[]
  attachments: LocalAttachment[]
  source_receipts: SourceReceipt[]
  /** Other changes of the package stay behind, and may follow one day. */
  leaves_others?: boolean
}

/**
 * A plan of 500 events passes and one of 501 is refused.
 */
const MOST_EVENTS = 500

/**
 * Queues the changes again under their first ids, so that the server books none of them twice, and brings their records,
 * pictures and receipts along: all of it, or nothing.
 */
export async function resumeOfflineClaims(
  store: LocalStore,
  plan: OfflineClaimPlan,
  guard: () => void,
): Promise<OfflineClaimReceipt> {
  const { user_id, book_id, events, original_events } = plan
  const check = restoreCheck(store, plan, guard, '核验结果已过期，请重新核验')
  check()
  assertPlan(plan)
  // This runs before the transaction opens, so that the stores need not be held during the
  // verification.
  const chains = await verifyChains(plan)
  check()

  // A plan that leaves changes behind is keyed by its first event as well, so that a later part of
  // the same package gets a key of its own.
  const part = plan.leaves_others ? events[0]!.sync_id : undefined
  const key = offlineClaimKey(plan.package_digest, book_id, part)
  return store.trackedTransaction(
    ['transactions', 'outbox', 'conflicts', 'meta', 'recovery_archive', 'local_attachments'],
    'readwrite',
    (transaction) => {
      check()
      // The content compared for a repeated claim leaves out the evidence and the expiry, so a
      // newer reading of the server does not make it a different claim.
      return repairOnce(
        transaction,
        key,
        canonicalJson({ events, original_events, book_id, user_id }),
        '同一恢复材料的接续内容已改变，请重新核验',
        async () => {
          // This must come before the writes: they change the very state whose digest is compared
          // with the plan.
          await assertUnchanged(transaction, plan, chains)
          check()
          await bringFiles(transaction, plan)
          await queueEvents(transaction, plan)
          await putRows(transaction, plan, chains)
          archive(transaction, plan, key)
          // The last check still falls inside the transaction, so a switch during the writes ends
          // the claim as a whole.
          check()
          const sync_ids = events.map(({ sync_id }) => sync_id)
          return { package_digest: plan.package_digest, book_id, sync_ids, replayed: false }
        },
      )
    },
  )
}

function assertPlan(plan: OfflineClaimPlan) {
  const { package_digest, user_id, book_id, currency, events, evidence } = plan
  const isWhole = /^[0-9a-f]{64}$/.test(package_digest) && book_id && events.length
  if (!isWhole || events.length > MOST_EVENTS) throw new Failure('恢复接续计划无效')
  const { book, capabilities } = evidence.snapshot
  const isProven = evidence.user_id === user_id && book.id === book_id && book.currency === currency
  if (!isProven || !capabilities.view) throw new Failure('缺少账号与账本核验依据')
  // Viewing the book is not enough; the right for the action of each event is needed too.
  if (!events.every(({ action }) => capabilities[RIGHTS[action]])) throw new Failure('缺少连续操作所需权限')
}

/** Works out the chains anew, with all that they bring along. */
async function verifyChains(plan: OfflineClaimPlan): Promise<Map<string, ResumeChain>> {
  const { book_id, currency, original_events, evidence, events, attachments, source_receipts } = plan
  const chains = planResumeChains(original_events, evidence, book_id, currency)
  // Both legs of a transfer hold the same events, and the set counts them once: two legs with
  // three changes give three events, not six.
  const waiting = new Set([...chains.values()].flatMap((chain) => chain.events))
  // Both sides are sorted first, so the order in the plan does not matter, but a left-out, added
  // or altered event does.
  if (canonicalJson(inOrder([...waiting])) !== canonicalJson(inOrder(events))) {
    throw new Failure('接续计划遗漏或改变了原始后续操作')
  }
  await verifySourceReceipts(collectSourceCreates(original_events, chains, source_receipts), source_receipts)
  const records = withTransferLegEvents(events, chains) as OutboxEvent<'transaction'>[]
  await verifyAttachmentFiles(records, attachments, book_id, basesOf(chains))
  return chains
}

async function assertUnchanged(
  transaction: StoreTransaction,
  plan: OfflineClaimPlan,
  chains: Map<string, ResumeChain>,
) {
  const state = await readUnchanged(transaction, plan, '本机账本在预览后已变化，请重新核验')
  assertResumeState(state, chains, plan.evidence.snapshot)
  if (!plan.source_receipts.every((receipt) => fitsReceiptsHere(receipt, state.meta, chains))) {
    throw new Failure('本机自动来源凭据与恢复依据不一致')
  }
  // One id that is already in the outbox refuses the whole plan, not just that event.
  const queued = await Promise.all(plan.events.map(({ sync_id }) => transaction.get('outbox', sync_id)))
  if (queued.some(Boolean)) throw new Failure('本机已有对应请求，未重复入队')
}

/** A receipt may be here already when the server has long had its record. */
export function fitsReceiptsHere(
  { key, value }: SourceReceipt,
  meta: MetaRecord[],
  chains: Map<string, ResumeChain>,
): boolean {
  const known = meta.find((record) => record.key === key)
  // Without a receipt here the new one fits. A known one must name the same record, and the server
  // must have that record as a base; the same id without a base is refused.
  return !known || (known.value.id === value.id && chains.get(value.id)?.base !== undefined)
}

async function bringFiles(transaction: StoreTransaction, { attachments, source_receipts }: OfflineClaimPlan) {
  await makeRoomForImages(transaction, attachments, '接续后本机凭证超过 100MB 上限，请先保留备份并清理空间')
  for (const image of attachments) transaction.put('local_attachments', image)
  for (const receipt of source_receipts) {
    // A receipt that is here already stays as it is; it was found to name the same record before.
    if (!(await transaction.meta.record(receipt.key))) transaction.meta.put(receipt)
  }
}

/** In their old order, behind what waits here already. */
async function queueEvents(
  transaction: StoreTransaction,
  { package_digest, book_id, events }: OfflineClaimPlan,
) {
  // Numbering goes on from the last one used: after 7, three events get 8, 9 and 10, and 10 is
  // stored once at the end.
  let seq = (await transaction.meta.value(OUTBOX_SEQ)) ?? 0
  for (const event of inOrder(events)) {
    // The marks of earlier sending are dropped, so that the event waits like a fresh one.
    const { dispatch: _, rejection: __, ...queued } = event
    transaction.add('outbox', { ...queued, state: 'PENDING', local_seq: ++seq } as OutboxEvent)
    transaction.meta.add(claimedEventKey(event.sync_id), { package_digest, book_id })
  }
  transaction.meta.set(OUTBOX_SEQ, seq)
}

async function putRows(
  transaction: StoreTransaction,
  { book_id, evidence }: OfflineClaimPlan,
  chains: Map<string, ResumeChain>,
) {
  const { latest_seq } = evidence.snapshot
  for (const [id, { row, base }] of chains) {
    // A null row means that the chain ends in a deletion, so the local record goes too.
    if (row) transaction.put('transactions', row)
    else transaction.delete('transactions', [book_id, id])
    // Without a base the server has shown no version of the record, so none is noted as observed.
    // Otherwise the version noted is that of the server's row, not of the row with the waiting
    // changes.
    if (!base) continue
    transaction.meta.put({ key: observedKey(book_id, id), value: latest_seq, row_version: base.version })
  }
  // The legs of a transfer share their last event, and the set has its intents written once.
  const last = new Set([...chains.values()].map(({ events }) => events.at(-1)!))
  for (const event of last) await writeProjectionIntents(transaction, event)
  await transaction.meta.raise(requiredSeqKey(book_id), latest_seq)
}

/**
 * The archive entry bears the key of the claim. Of the pictures it keeps the digests alone, as the
 * images themselves went into their own store.
 */
function archive(transaction: StoreTransaction, plan: OfflineClaimPlan, id: string) {
  const { book_id, original_events, events, evidence, source_receipts, attachments } = plan
  transaction.add('recovery_archive', {
    id,
    book_id,
    original_events,
    resumed_sync_ids: events.map(({ sync_id }) => sync_id),
    evidence,
    source_receipts,
    attachment_digests: attachments.map(({ digest }) => digest),
    created_at: Date.now(),
  })
}

/**
 * Sorting a copy leaves the plan's own order alone, which the claim key, the compared content and
 * the receipt follow.
 */
const inOrder = (events: OutboxEvent[]) => [...events].sort(compareOutboxEvents)
