import { getUserKey, storedUserId } from '@/platform/app-storage'
import { announce } from '@/platform/events'
import { getActiveBookId } from './active-book'
import { ensureSession, refreshSession } from './session'
import { deltaCursor } from './session-memory'
import type { RowKey, Touched } from './store/store-transaction'

/** Tells the other pages of this user what changed in the ledger that they share. */
export interface SyncBusMessage extends Touched {
  type: 'outbox_changed' | 'delta_applied'
  user_id: string
  timestamp: number
  /** Waiting events, or changes taken in. */
  count?: number
  book_id?: string
  latest_seq?: number
}

let channel: BroadcastChannel | undefined

/** Hears the other pages, and lets them hear this one. The result ends it. */
export function openSyncBus(): () => void {
  if (typeof BroadcastChannel === 'undefined') return () => {}
  const opened = new BroadcastChannel('cq_sync_bus')
  // One after the other: whether a message is news depends on those before it.
  let handled = Promise.resolve()
  opened.onmessage = ({ data }) => {
    handled = handled
      .then(() => receive(data))
      .catch((error) => console.warn('[LocalStore] 标签页刷新失败:', error))
  }
  channel = opened
  return () => {
    opened.close()
    channel = undefined
  }
}

export function broadcastSyncMessage(type: SyncBusMessage['type'], detail: Partial<SyncBusMessage> = {}) {
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel reaches its own origin only
  channel?.postMessage({ ...detail, type, user_id: getUserKey(), timestamp: Date.now() })
}

/** Tells this page and the others that the outbox changed, and which rows and events with it. */
export function notifyOutboxChanged(touched: Touched) {
  announce('sync:outbox_changed', { count: outboxSize(), user_id: getUserKey(), ...touched })
  announceMetadata()
  broadcastOutboxChange(touched)
}

/** Tells the others only. */
export const broadcastOutboxChange = (touched: Touched) =>
  broadcastSyncMessage('outbox_changed', { count: outboxSize(), ...touched })

export function announceMetadata(bookId = getActiveBookId()) {
  announce('entry:metadata-updated', { user_id: getUserKey(), book_id: bookId })
}

/** For a page that was away: what the others have said meanwhile, it has not heard. */
export const catchUp = () =>
  receive({ type: 'outbox_changed', user_id: storedUserId(), timestamp: Date.now() })

async function receive(message?: SyncBusMessage) {
  if (!message || !storedUserId() || message.user_id !== storedUserId()) return
  const { type, row_keys, sync_ids, book_id: bookId, latest_seq: latestSeq } = message
  const isPrecise = isKeyList(row_keys) && Array.isArray(sync_ids)
  const isKnown =
    type === 'delta_applied' && bookId && !(Number(latestSeq) > deltaCursor(ensureSession(), bookId))
  if (isKnown && !isPrecise) return
  await refreshSession(isPrecise ? { row_keys, sync_ids } : {})

  // The memory holds every book; what is on the screen belongs to the active one.
  if (bookId && bookId !== getActiveBookId()) return
  announceMetadata()
  if (type === 'outbox_changed') announce('sync:outbox_changed', { ...message, count: outboxSize() })
  else announce('sync:delta_applied', message)
}

const outboxSize = () => (storedUserId() ? ensureSession().outbox.length : 0)

const isKeyList = (keys: unknown): keys is RowKey[] =>
  Array.isArray(keys) &&
  keys.every((key) => Array.isArray(key) && key.length === 2 && key.every((part) => typeof part === 'string'))
