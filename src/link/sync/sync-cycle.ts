import { Failure } from '@/base/failure'
import type { PushedEvent } from '@/ledger/outbox-event'
import { nextTurn } from '@/base/slices'
import { getUserKey } from '@/platform/app-storage'
import { announce } from '@/platform/events'
import {
  acknowledgeEvents,
  beginDispatch,
  listSendableBooks,
  recordRejections,
  selectOutboxBatch,
} from '@/storage/delivery'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { countSendableEvents } from '@/storage/outbox'
import { ensureRepositoryReady } from '@/storage/session'
import type { Rejection } from '@/storage/store/conflict-review'
import { leaveBookHere } from '../books/left-book'
import { assertSameBook } from '../books/same-book'
import { getAuthToken } from '../login/credentials'
import { BOOK_LEFT } from '../requests/api-errors'
import { listAgreedBooks } from './past'
import { pullDeltaChanges } from './pull-changes'
import { reconcileBookSync } from './reconcile-book'
import { fetchServerHealth, pushEventBatch } from './sync-requests'
import {
  computeSyncState,
  isOnline,
  noteSynced,
  noteSyncOutcome,
  progress,
  refreshSyncCounts,
  showSyncState,
} from './sync-status'
import { createBackoff } from './sync-timing'

const MOST_EVENTS = 500
const MOST_BYTES = 2 * 1024 * 1024
/** On a line of 35 kbit/s this arrives in time also beside a picture. */
const FIRST_BYTES = 32 * 1024
/** Where a push took no longer, the next one may hold twice as much. */
const QUICK_MS = 5_000

export const backoff = createBackoff()

let latestCycle = Promise.resolve(false)

/** All that waits belongs to books about which the device and the server have not agreed: to ask again at once would not help. */
let isHeldUp = false

/**
 * Sends what waits and brings what changed. True when the device and the server hold the same afterwards. Those who ask
 * during a cycle hear how it ends.
 */
export async function runSyncCycle(): Promise<boolean> {
  if (getUserKey() === 'guest') return false
  if (!progress.inCycle) latestCycle = runCycle()
  return latestCycle
}

/** The same in a cycle that begins from now on: the one that is running may have passed over the latest change. */
export async function runNextCycle(): Promise<boolean> {
  await latestCycle
  return runSyncCycle()
}

async function runCycle(): Promise<boolean> {
  if (!isOnline() || !getAuthToken()) {
    await countAgain()
    return false
  }
  progress.inCycle = true
  let identity: SessionIdentity | undefined
  try {
    await ensureRepositoryReady()
    identity = captureIdentity()
    await reconcileBookSync()
    if (!isIdentityCurrent(identity)) return false

    let accepted: number | undefined
    let mostBytes = FIRST_BYTES
    do {
      showSyncState('syncing')
      const begun = performance.now()
      accepted = await pushBatch(identity, mostBytes)
      if (accepted === undefined) return false
      if (performance.now() - begun < QUICK_MS) mostBytes = Math.min(2 * mostBytes, MOST_BYTES)
      await pullAndConfirm(identity)
      // What the server put off waits for the next cycle.
    } while (accepted && countSendableEvents())

    if (isHeldUp) backoff.advance()
    else backoff.reset()
    announce('sync:completed', { user_id: identity.userId })
    return computeSyncState() === 'synced'
  } catch (error) {
    if (identity && !isIdentityCurrent(identity)) return false
    backoff.advance()
    noteSyncOutcome(false)
    console.warn('[SyncEngine] 同步未完成，保留原操作稍后重试:', error)
    return false
  } finally {
    progress.inCycle = false
    await countAgain()
  }
}

const countAgain = () => refreshSyncCounts().catch(() => showSyncState('error'))

export async function pullAndConfirm(identity: SessionIdentity) {
  const { completed } = await pullDeltaChanges()
  assertSameBook(identity)
  if (!completed) throw new Failure('增量同步尚未完成，请稍后重试')
  noteSyncOutcome(true)
  await refreshSyncCounts()
  showSyncState()
  if (computeSyncState() === 'synced') noteSynced()
}

/**
 * Sends as much as one request takes, and gives how many changes the server took. Nothing is given when the user or the
 * book changed, or another page is sending the same.
 */
async function pushBatch(identity: SessionIdentity, mostBytes: number): Promise<number | undefined> {
  isHeldUp = false
  if (!countSendableEvents()) return 0
  const health = await fetchServerHealth()
  if (!health) throw new Failure('云端服务暂时不可达')
  if (!isIdentityCurrent(identity)) return undefined
  const agreed = await listAgreedBooks(listSendableBooks(), health.past)
  if (!isIdentityCurrent(identity)) return undefined

  const batch = selectOutboxBatch(MOST_EVENTS, mostBytes, (bookId) => agreed.includes(bookId))
  isHeldUp = !batch.length
  if (isHeldUp) return 0
  const lease = await beginDispatch(batch.map((event) => event.sync_id))
  try {
    if (!lease.events.length) return undefined
    // To put a large request into words takes its time.
    await nextTurn()
    if (!isIdentityCurrent(identity)) return undefined
    const reply = await pushEventBatch(lease.events)
    if (!reply) throw new Failure('云端未返回同步确认')
    const sent = new Set(lease.events.map((event) => event.sync_id))
    const processed = listOf(reply.processed_sync_ids).filter((id) => sent.has(id))
    const rejected = listOf(reply.rejected).filter((refusal) => sent.has(refusal?.sync_id))
    await acknowledgeEvents(processed)
    await takeRefusals(rejected, lease.events)
    return processed.length
  } finally {
    await lease.release().catch((error) => {
      console.warn('[SyncEngine] 发送标识未能清除，保留待核对:', error)
    })
  }
}

/** What was sent to a book that the person has left goes with that book. */
async function takeRefusals(refusals: Rejection[], events: PushedEvent[]) {
  await recordRejections(refusals.filter((refusal) => !isLeft(refusal)))
  const left = new Set(refusals.filter(isLeft).map(({ sync_id }) => sync_id))
  const books = new Set(
    events.filter(({ sync_id }) => left.has(sync_id)).map(({ payload }) => payload.book_id),
  )
  for (const bookId of books) await leaveBookHere(bookId)
}

const isLeft = ({ code }: Rejection) => code === BOOK_LEFT
const listOf = (value: unknown): any[] => (Array.isArray(value) ? value : [])
