import { getUserKey } from '@/platform/app-storage'
import { createDisposables } from '@/platform/disposables'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { countSendableEvents } from '@/storage/outbox'
import { requestPersistentStorage } from '@/storage/persistence'
import { ensureRepositoryReady } from '@/storage/session'
import { getAuthToken } from '../login/credentials'
import { uploadPendingReceipts } from './receipts'
import { reconcileBookSync } from './reconcile-book'
import { backoff, pullAndConfirm, runNextCycle, runSyncCycle } from './sync-cycle'
import {
  invalidateSyncCounts,
  isOnline,
  noteSyncOutcome,
  progress,
  refreshSyncCounts,
  resetSyncStatus,
  setOnline,
  showLastSynced,
} from './sync-status'
import { coalesceRuns, createAlarm, nextSyncDelay, PULL_EVERY_MS } from './sync-timing'

// Decides when the device and the server talk: soon after a change, now and then without one, later after a failure,
// and not at all while nobody looks.

const RECEIPTS_EVERY_MS = 30_000
const PUSH_AFTER_MS = 3_000
const MANY_EVENTS = 10
const LONGEST_WAIT_MS = 60_000

let started = false
let lastPullAt = -Infinity
let lastReceiptsAt = -Infinity

/** The next look is counted from the end of this one: from its beginning it would come too soon to ask for news. */
const look = () => backgroundSyncTick().finally(scheduleNextStep)
const nextStep = createAlarm(look)
const nextPush = createAlarm(() => isOnline() && runSyncCycle())
const firstStepOnline = createAlarm(look)

const isVisible = () => document.visibilityState === 'visible'
const mayTalk = () => isOnline() && isVisible() && getAuthToken() !== undefined

/** Starts the engine once. The result ends it. */
export function startSyncEngine(): () => void {
  if (started) return () => {}
  started = true
  void requestPersistentStorage()
  const { on, add, dispose } = createDisposables()

  on(document, 'visibilitychange', () => {
    nextPush.clear()
    wake()
  })
  on(window, 'focus', wake)
  on(window, 'app-unlocked', () => {
    wake()
    kickReceiptUpload()
  })
  on(window, 'cq:app-locked', () => {
    nextPush.clear()
    firstStepOnline.clear()
    scheduleNextStep()
    invalidateSyncCounts()
  })
  on(window, 'online', () => {
    setOnline(true)
    progress.pulled = false
    backoff.reset()
    invalidateSyncCounts()
    scheduleNextStep()
    firstStepOnline.set(1_000)
  })
  on(window, 'offline', () => {
    setOnline(false)
    firstStepOnline.clear()
    scheduleNextStep()
    invalidateSyncCounts()
  })

  on(window, 'auth:logout', () => {
    nextPush.clear()
    firstStepOnline.clear()
    startAnew()
  })
  on(window, 'auth:remote-expired', () => {
    progress.pulled = false
    nextPush.clear()
    scheduleNextStep()
    invalidateSyncCounts()
  })
  on(window, 'auth:login', startAnew)
  on(window, 'sync:book_changed', startAnew)
  on(window, 'storage', ({ key }: StorageEvent) => {
    if (['cq_token', 'cq_user', 'cq_remote_auth_required'].includes(key ?? '')) startAnew()
  })

  // The line holds again, though there may be a long way to go.
  on(window, 'sync:bootstrap_progress', () => (progress.failed = false))
  on(window, 'sync:conflicts_changed', invalidateSyncCounts)
  on(window, 'sync:delta_applied', invalidateSyncCounts)
  on(window, 'sync:attachments_changed', () => {
    invalidateSyncCounts()
    kickReceiptUpload()
  })
  on(window, 'sync:outbox_changed', () => {
    invalidateSyncCounts()
    scheduleNextStep()
    if (!progress.inCycle && countSendableEvents()) schedulePush()
  })

  add(() => {
    for (const alarm of [nextStep, nextPush, firstStepOnline]) alarm.clear()
    started = false
  })
  startAnew()
  return dispose
}

/** Syncs because the person waits for it, but not for ever. True when nothing is left to do. */
export function syncNow(): Promise<boolean> {
  nextPush.clear()
  backoff.reset()
  uploadPendingReceipts().catch(() => {})
  const tooLate = new Promise<boolean>((resolve) => setTimeout(resolve, LONGEST_WAIT_MS, false))
  return Promise.race([runNextCycle(), tooLate])
}

/** Looks after everything that waits. Calls made meanwhile are served by one more look. */
export const backgroundSyncTick = coalesceRuns(async () => {
  if (getUserKey() === 'guest' || !isVisible()) return
  const identity = captureIdentity()
  const isSameUser = () => isIdentityCurrent(identity, Boolean(identity.bookId))
  try {
    await ensureRepositoryReady()
    if (!isSameUser()) return
    await refreshSyncCounts()
    showLastSynced()
    if (!isOnline() || !getAuthToken()) return

    await reconcileBookSync()
    if (!isIdentityCurrent(identity)) return
    kickReceiptUpload()
    if (progress.inCycle) return
    if (countSendableEvents()) {
      // What this push would have taken along goes now, and after a failure the back-off counts.
      nextPush.clear()
      await runSyncCycle()
    } else if (performance.now() - lastPullAt >= PULL_EVERY_MS) {
      lastPullAt = performance.now()
      await pullAndConfirm(identity)
    }
  } catch (error) {
    console.warn('[SyncEngine] 后台同步未完成，本地账目保留:', error)
    if (!isSameUser()) return
    noteSyncOutcome(false)
    invalidateSyncCounts()
  }
})

function wake() {
  scheduleNextStep()
  void look()
}

function startAnew() {
  lastPullAt = -Infinity
  lastReceiptsAt = -Infinity
  resetSyncStatus()
  wake()
}

function scheduleNextStep() {
  nextStep.clear()
  if (!started) return
  const delay = nextSyncDelay({
    online: isOnline(),
    visible: isVisible(),
    authenticated: getAuthToken() !== undefined,
    pending: countSendableEvents() > 0,
    backoff: backoff.delay(),
  })
  if (delay !== undefined) nextStep.set(delay)
}

/** Many changes leave at once, so that they don't pile up; a few wait for the next ones. */
function schedulePush() {
  nextPush.clear()
  if (!mayTalk()) return
  if (countSendableEvents() >= MANY_EVENTS) void runSyncCycle()
  else nextPush.set(PUSH_AFTER_MS)
}

function kickReceiptUpload() {
  if (!mayTalk() || performance.now() - lastReceiptsAt < RECEIPTS_EVERY_MS) return
  lastReceiptsAt = performance.now()
  uploadPendingReceipts().catch(() => {})
}
