import { Failure } from '@/base/failure'
import type { OutboxEvent, PushedEvent } from '@/ledger/outbox-event'
import { getUserKey, storedUserId } from '@/platform/app-storage'
import type { MutationStatusReply } from '@/protocol/push'
import { announce } from '@/platform/events'
import { getActiveBookId } from './active-book'
import { acknowledge } from './changes/acknowledge'
import { reconcileDispatch, releaseDispatch, setDispatch, type ReconcileResult } from './changes/dispatch'
import { rejectEvents } from './changes/rejections'
import { restoreUnverifiedConflictReviews } from './conflicts/reviews'
import { type SyncHealth, syncHealth } from './conflicts/sync-health'
import { captureIdentity, isIdentityCurrent } from './identity'
import { mutateWithStore, sendableEvents } from './outbox'
import { fitPushBatch, toPushedEvent } from './push-batch'
import {
  ensureRepositoryReady,
  ensureSession,
  refreshSession,
  runInSessionQueue,
  withSessionStore,
} from './session'
import { lastEventSeq } from './session-memory'
import { isStaleDispatch, type Rejection } from './store/conflict-review'
import { LocalStore } from './store/store'
import { countOutbox } from './store/stored-records'
import { broadcastOutboxChange } from './sync-bus'

/** Events on their way to the server. No other page sends them until they are released. */
export interface DispatchLease {
  events: PushedEvent[]
  release(): Promise<void>
}

/** Asks the server what became of events, or, with `cancel`, to refuse them from now on. */
export type StatusQuestion = (
  bookId: string,
  events: PushedEvent[],
  cancel: boolean,
) => Promise<MutationStatusReply>

const MOST_QUESTIONS = 100

const NOTHING_WAITS: SyncHealth = {
  reviewCount: 0,
  reviewBooks: [],
  heldUpCount: 0,
  unknownCount: 0,
  totalCount: 0,
  attachmentCount: 0,
}

/** What goes into the next request, of those books that `mayGo` names: as it lies in memory, so it must be left as it is. */
export function selectOutboxBatch(
  mostEvents = Infinity,
  mostBytes = Infinity,
  mayGo: (bookId: string) => boolean = () => true,
): OutboxEvent[] {
  if (!storedUserId()) return []
  const events = sendableEvents(ensureSession()).filter(({ book_id }) => mayGo(book_id))
  return fitPushBatch(events, mostEvents, mostBytes)
}

/** The books of which something can be sent. */
export const listSendableBooks = () => [
  ...new Set(sendableEvents(ensureSession()).map(({ book_id }) => book_id)),
]

export async function beginDispatch(syncIds: string[]): Promise<DispatchLease> {
  const identity = captureIdentity()
  const dispatchId = crypto.randomUUID()
  const guard = () => {
    if (!isIdentityCurrent(identity, false)) throw new Failure('账号已切换，未发送旧操作')
  }
  const events = await runInSessionQueue((store, session) => {
    const known = { lastSeq: lastEventSeq(session), sendable: sendableEvents(session) }
    return setDispatch(store, syncIds, dispatchId, guard, known)
  }, broadcastOutboxChange)

  const release = async () => {
    if (!isIdentityCurrent(identity, false)) return releaseForLeaver(identity.userId, syncIds, dispatchId)
    const held = ensureSession().outbox.filter((event) => event.dispatch?.id === dispatchId)
    const heldIds = held.map((event) => event.sync_id)
    if (held.length) await mutateWithStore((store) => releaseDispatch(store, heldIds, dispatchId))
  }
  return { events: events.map(toPushedEvent), release }
}

/** The server has booked these events. */
export async function acknowledgeEvents(syncIds: string[]) {
  if (syncIds.length) await mutateWithStore((store) => acknowledge(store, syncIds))
}

/** The server has refused these events, for now or for good. */
export async function recordRejections(rejections: Rejection[]) {
  if (!rejections.length) return
  await mutateWithStore((store) => rejectEvents(store, rejections))
  announce('sync:conflicts_changed', { user_id: getUserKey(), count: rejections.length })
}

/** Events that were sent a while ago and never answered. */
export function listStaleDispatches(bookId = getActiveBookId()): OutboxEvent[] {
  return structuredClone(staleDispatches().filter((event) => event.book_id === bookId))
}

/** The books to which such events belong. */
export const listUnansweredBooks = () => [...new Set(staleDispatches().map((event) => event.book_id))]

const staleDispatches = () => (storedUserId() ? ensureSession().outbox.filter(isStaleDispatch) : [])

/** Asks what became of unanswered events, and settles them by the answer. */
export async function reconcileStaleDispatch(
  bookId: string,
  ask: StatusQuestion,
  { sync_ids, cancel }: { sync_ids?: string[]; cancel?: boolean } = {},
): Promise<ReconcileResult> {
  await ensureRepositoryReady()
  const identity = captureIdentity()
  const listWanted = () =>
    listStaleDispatches(bookId)
      .filter((event) => !sync_ids || sync_ids.includes(event.sync_id))
      .slice(0, MOST_QUESTIONS)
  // Another page may have settled them, and closed before it could say so.
  const known = listWanted().map((event) => event.sync_id)
  if (known.length) await refreshSession({ row_keys: [], sync_ids: known })
  const events = listWanted()
  if (!events.length) return { acked: [], released: [], cancelled: [], blocked: [] }

  const reply = await ask(bookId, events.map(toPushedEvent), cancel === true)
  if (!isIdentityCurrent(identity) || reply?.book_id !== bookId || !Array.isArray(reply.results)) {
    throw new Failure('账号、账本或操作状态已变化，请重新查询')
  }
  const guard = () => {
    if (!isIdentityCurrent(identity)) throw new Failure('身份改变，未应用旧操作状态')
  }
  return mutateWithStore((store) => reconcileDispatch(store, events, reply.results, guard))
}

/** Brings back reviews that were once closed without anybody's decision, and tells how many. */
export async function reopenUnverifiedConflictReviews(bookId = getActiveBookId()): Promise<number> {
  if (!storedUserId() || !bookId) return 0
  const reopened = await withSessionStore((store) => restoreUnverifiedConflictReviews(store, bookId))
  if (reopened) announce('sync:conflicts_changed', { user_id: getUserKey(), book_id: bookId })
  return reopened
}

export async function getSyncHealth(): Promise<SyncHealth> {
  if (!storedUserId()) return { ...NOTHING_WAITS }
  await readUnannounced()
  return withSessionStore((store) => syncHealth(store, ensureSession().outbox))
}

/** A page that is closed while it saves can't tell the others what it has saved. */
async function readUnannounced() {
  const count = await withSessionStore(countOutbox)
  if (count !== ensureSession().outbox.length) await refreshSession({ row_keys: [] })
}

/** The marks go from the user's ledger although the session has ended. */
async function releaseForLeaver(userId: string, syncIds: string[], dispatchId: string) {
  const store = new LocalStore(userId)
  try {
    await releaseDispatch(store, syncIds, dispatchId)
  } finally {
    await store.close()
  }
}
