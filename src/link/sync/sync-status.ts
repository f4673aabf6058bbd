import { computed, reactive, readonly, toRefs } from 'vue'
import { codeOf, sentenceOf } from '@/base/failure'
import { deviceDate, deviceTime } from '@/ledger/calendar'
import { dayName } from '@/ledger/date-names'
import { getUserKey } from '@/platform/app-storage'
import { getActiveBookId } from '@/storage/active-book'
import { getSyncHealth } from '@/storage/delivery'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { countSendableEvents } from '@/storage/outbox'
import { isRemoteAuthRequired } from '../login/credentials'
import { makingRoom } from '../copies/making-room'
import { REFUSED } from '../requests/api-errors'

export type SyncState =
  | 'auth-required'
  | 'review'
  | 'unconfirmed'
  | 'offline'
  | 'error'
  | 'pending'
  | 'synced'
  | 'local'
  | 'syncing'

const NEVER = '从未'
const NO_COUNTS = {
  pendingCount: 0,
  reviewCount: 0,
  reviewBooks: [] as string[],
  heldUpCount: 0,
  unknownCount: 0,
  totalCount: 0,
  attachmentCount: 0,
}

const status = reactive({
  syncState: 'local' as SyncState,
  /** Changes that may be sent now. */
  pendingCount: 0,
  /** Groups of changes that wait for a decision, in all books, and the books to which they belong. */
  reviewCount: 0,
  reviewBooks: [] as string[],
  /** Changes that wait for such a decision, too. */
  heldUpCount: 0,
  /** Changes on their way, or sent without an answer. */
  unknownCount: 0,
  /** Everything that the server lacks, pictures included. */
  totalCount: 0,
  attachmentCount: 0,
  lastSyncedAt: NEVER,
  isOnline: navigator.onLine,
  /** Why the server has nothing to do with this person in a book, by the book's id. */
  refusals: {} as Record<string, string>,
})

/** What the engine knows beside the figures. */
export const progress = reactive({
  /** The figures are those of the local ledger now. */
  counted: false,
  /** The server's changes were read to their end. */
  pulled: false,
  failed: false,
  /** A cycle shows its own state until it ends. */
  inCycle: false,
})

const LABELS: Record<SyncState, () => string> = {
  'auth-required': () => '本机可记账 · 云连接需登录',
  review: () => `${status.reviewCount}组待核对`,
  unconfirmed: () => `${status.unknownCount}笔结果待确认`,
  offline: () => '离线 · 已保存在本机',
  error: () => '同步未完成 · 本机保留',
  pending: () => `${status.totalCount || status.pendingCount}笔待处理`,
  synced: () => '已同步',
  local: () => '本机已保存 · 待确认同步',
  syncing: () => '同步中',
}

const syncLabel = computed(() => LABELS[status.syncState]())

/** How the local ledger stands to the server, for screens. */
export const useSyncStatus = () => ({ ...toRefs(readonly(status)), syncLabel })

export function computeSyncState(): SyncState {
  if (isRemoteAuthRequired()) return 'auth-required'
  if (status.reviewCount) return 'review'
  if (status.unknownCount) return 'unconfirmed'
  if (!status.isOnline) return 'offline'
  if (progress.failed) return 'error'
  if (countSendableEvents() || status.totalCount) return 'pending'
  return progress.counted && progress.pulled ? 'synced' : 'local'
}

export function showSyncState(state = computeSyncState()) {
  status.syncState = state
}

/** How the last attempt to hear the server's changes ended. */
export function noteSyncOutcome(succeeded: boolean) {
  progress.pulled = succeeded
  progress.failed = !succeeded
}

export const isOnline = () => status.isOnline

export function setOnline(online: boolean) {
  status.isOnline = online
}

export async function refreshSyncCounts() {
  const identity = captureIdentity()
  const health = await getSyncHealth()
  if (!isIdentityCurrent(identity)) return
  Object.assign(status, health, { pendingCount: countSendableEvents() })
  progress.counted = true
  if (!progress.inCycle) showSyncState()
}

/** Something changed in the local ledger: what is shown follows. */
export function invalidateSyncCounts() {
  progress.counted = false
  status.pendingCount = countSendableEvents()
  // A cycle changes much at once, and counts when it is done. A look beside it may have found nothing left to do.
  if (progress.inCycle) {
    if (status.syncState === 'synced') showSyncState('syncing')
    return
  }
  showSyncState()
  refreshSyncCounts().catch(() => showSyncState('error'))
}

/** Another user, login or book: nothing is known yet. */
export function resetSyncStatus() {
  Object.assign(progress, { counted: false, pulled: false, failed: false })
  Object.assign(status, NO_COUNTS, { lastSyncedAt: NEVER, refusals: {} })
  showSyncState()
}

/** Remembers of a question about a book whether the server refuses to answer it, so that somebody can tell the person. */
export async function heedRefusal<Answer>(bookId: string, question: Promise<Answer>): Promise<Answer> {
  try {
    const answer = await question
    delete status.refusals[bookId]
    return answer
  } catch (error) {
    if (codeOf(error) === REFUSED) status.refusals[bookId] = sentenceOf(error)
    throw error
  }
}

export function noteSynced() {
  status.lastSyncedAt = deviceTime()
  makingRoom(() => localStorage.setItem(lastSyncedKey(), `${deviceDate()} ${status.lastSyncedAt}`))
}

/** The day of the last sync stands with its time, unless it was today. */
export function showLastSynced() {
  const kept = localStorage.getItem(lastSyncedKey()) ?? NEVER
  const [day, time] = kept.split(' ')
  // Older versions kept no day.
  if (!day || !time) status.lastSyncedAt = kept
  else status.lastSyncedAt = day === deviceDate() ? time : `${dayName(day)} ${time.slice(0, 5)}`
}

const lastSyncedKey = () => `cq_last_synced_at_${getUserKey()}:${getActiveBookId()}`
