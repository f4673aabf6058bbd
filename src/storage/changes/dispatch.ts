import { canonicalJson } from '@/base/canonical-json'
import { Failure } from '@/base/failure'
import type { OutboxEvent } from '@/ledger/outbox-event'
import type { MutationResult } from '@/protocol/push'
import { inPieces } from '../store/chunks'
import { OUTBOX_SEQ } from '../store/meta-keys'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import { acknowledgeEvents, SETTLING_STORES } from './acknowledge'
import { withoutDispatch } from './outbox-order'
import { rejectEvent } from './rejections'
import { selectSendableEvents } from './sendable-events'

/** What the server says became of an event whose reply was lost. */
export type MutationStatus = Pick<MutationResult, 'sync_id' | 'state' | 'matched_request'>

/** What was done with each event, by `sync_id`. */
export interface ReconcileResult {
  acked: string[]
  released: string[]
  cancelled: string[]
  blocked: string[]
}

const REFUSALS = {
  CANCELLED: '用户已取消原操作，迟到请求被服务端阻止',
  FAILED: '原操作未执行成功，请核对后处理',
}

/** The outbox as a page holds it. */
export interface KnownOutbox {
  /** The highest `local_seq` given out so far: with another one in the store, events have joined. */
  lastSeq: number
  /** What can be sent, in order. */
  sendable: OutboxEvent[]
}

/**
 * Claims those of the named events that can be sent at this moment, and gives them in order. A claimed event is not sent
 * by anyone else.
 */
export async function setDispatch(
  store: LocalStore,
  syncIds: string[],
  dispatchId: string,
  guard: () => void = () => {},
  known?: KnownOutbox,
): Promise<OutboxEvent[]> {
  if (!syncIds.length) return []
  return store.trackedTransaction(['outbox', 'meta'], 'readwrite', async (transaction) => {
    const dispatch = { id: dispatchId, started_at: Date.now() }
    const claimed = await inPieces(await chooseSendable(transaction, syncIds, known), async ({ sync_id }) => {
      const event = await transaction.get('outbox', sync_id)
      if (!event || event.state === 'REJECTED' || event.dispatch) return []
      const claim: OutboxEvent = { ...event, dispatch }
      transaction.put('outbox', claim)
      return claim
    })
    guard()
    return claimed.flat()
  })
}

/** Gives up the claims of one attempt. An event that another attempt has claimed since stays claimed. */
export async function releaseDispatch(store: LocalStore, syncIds: string[], dispatchId: string) {
  await store.trackedTransaction(['outbox'], 'readwrite', async (transaction) => {
    await inPieces(syncIds, async (id) => {
      const event = await transaction.get('outbox', id)
      if (event?.dispatch?.id === dispatchId) transaction.put('outbox', withoutDispatch(event))
    })
  })
}

/** Settles events whose reply was lost, by what the server says of them. */
export async function reconcileDispatch(
  store: LocalStore,
  events: OutboxEvent[],
  statuses: MutationStatus[],
  guard: () => void,
): Promise<ReconcileResult> {
  return store.trackedTransaction(SETTLING_STORES, 'readwrite', async (transaction) => {
    const stored = await Promise.all(events.map((event) => transaction.get('outbox', event.sync_id)))
    guard()
    if (events.some((event, index) => canonicalJson(event) !== canonicalJson(stored[index]))) {
      throw new Failure('发送状态已由另一标签修改，请重新查询')
    }
    const result: ReconcileResult = { acked: [], released: [], cancelled: [], blocked: [] }
    for (const event of events) {
      const status = statuses.find(({ sync_id }) => sync_id === event.sync_id)
      result[await settle(transaction, event, status)].push(event.sync_id)
    }
    await acknowledgeEvents(transaction, result.acked)
    return result
  })
}

async function settle(
  transaction: StoreTransaction,
  event: OutboxEvent,
  status: MutationStatus | undefined,
): Promise<keyof ReconcileResult> {
  if (!status?.matched_request) return 'blocked'
  const { sync_id } = event
  switch (status.state) {
    case 'PROCESSING':
    case 'KEY_MISMATCH':
      return 'blocked'
    case 'COMPLETED':
      return 'acked'
    case 'NOT_RECEIVED':
      transaction.put('outbox', withoutDispatch(event))
      return 'released'
    case 'CANCELLED':
    case 'FAILED':
      await rejectEvent(transaction, {
        sync_id,
        code: `MUTATION_${status.state}`,
        message: REFUSALS[status.state],
      })
      return 'cancelled'
    default:
      throw new Failure('服务端操作状态无效')
  }
}

/** Reading the whole outbox for each of many pushes would cost more than the pushes themselves. */
async function chooseSendable(
  transaction: StoreTransaction,
  syncIds: string[],
  known?: KnownOutbox,
): Promise<OutboxEvent[]> {
  if (!known || (await transaction.meta.value(OUTBOX_SEQ)) !== known.lastSeq) {
    return selectSendableEvents(await transaction.all('outbox'), syncIds)
  }
  const wanted = new Set(syncIds)
  return known.sendable.filter((event) => wanted.has(event.sync_id))
}
