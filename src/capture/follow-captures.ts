import { onScopeDispose, watch } from 'vue'
import { nextTurn } from '@/base/slices'
import { getCachedAccounts, getCachedCategories } from '@/link/metadata/entry-metadata'
import { coalesceRuns } from '@/link/sync/sync-timing'
import { syncNativeLedgerIdentity } from '@/platform/bridges'
import { createDisposables } from '@/platform/disposables'
import { announce } from '@/platform/events'
import { captureIdentity, captureOwner, isIdentityCurrent } from '@/storage/identity'
import { live } from '@/storage/live'
import { ensureRepositoryReady } from '@/storage/session'
import { localAutomationEvents } from './automation-inbox'
import { ingestAutomationEvent, isSettled } from './ingest'
import { readNativeOutbox } from './native-outbox'
import { reconcileDaysOf } from './relations'
import { loadAutoTrackingSettings } from './settings/capture-settings'
import type { CaptureEvent, CaptureIngestResult } from './types'

/** Hears what became of a payment. `isNew`: the shell has just handed it over. */
export type Tell = (outcome: CaptureIngestResult, isNew: boolean) => void

const SECOND_LOOK_AFTER = 1500

/** Takes payments in, from the shell and from what waits on this device, whenever more can be known about them. */
export function followCaptures(tell: Tell) {
  const { on, add, timeout, dispose } = createDisposables()
  onScopeDispose(dispose)

  async function ingestCaptureCandidate(payment: CaptureEvent, isNew: boolean) {
    const identity = captureIdentity()
    try {
      const outcome = await ingestAutomationEvent(payment, loadAutoTrackingSettings())
      if (isIdentityCurrent(identity)) tell(outcome, isNew)
    } catch (error) {
      console.warn('自动采集尚未保存，原始待办保留待重试', error)
      announce('automation:inbox-changed')
    }
  }

  const rescanCaptures = coalesceRuns(async () => {
    const identity = captureIdentity()
    const { userId, bookId } = identity
    syncNativeLedgerIdentity(userId, bookId)
    if (!bookId) return
    try {
      await ensureRepositoryReady()
      for (const payment of readNativeOutbox()) {
        if (!isIdentityCurrent(identity)) return void rescanCaptures()
        await ingestCaptureCandidate(payment, true)
      }
      const waiting = (await localAutomationEvents()).filter(({ state }) => state === 'PENDING')
      const settings = loadAutoTrackingSettings()
      for (const capture of waiting) {
        if (!isIdentityCurrent(identity)) return void rescanCaptures()
        // Nobody may have looked into the inbox for months.
        if (isSettled(capture, settings)) await nextTurn()
        else await ingestCaptureCandidate(capture, false)
      }
    } catch (error) {
      console.warn('自动采集重扫未完成，原始待办保留待重试', error)
    }
  })

  on(
    window,
    'automation:candidate',
    ({ detail }: CustomEvent<CaptureEvent>) => void ingestCaptureCandidate(detail ?? {}, true),
  )
  for (const event of ['automation:replay', 'auth:login', 'auth:login-success', 'sync:book_changed']) {
    on(window, event, rescanCaptures)
  }
  on(document, 'visibilitychange', () => document.visibilityState !== 'hidden' && rescanCaptures())
  // What waited for a category or an account may find one now, or turn out to be of a payment that was booked long ago.
  const lookAtAll = () => rescanCaptures().then(localAutomationEvents).then(reconcileDaysOf)
  add(watch(live(readMetadata), () => void lookAtAll().catch(() => {})))
  timeout(rescanCaptures, SECOND_LOOK_AFTER)
  void rescanCaptures()
}

/** All of the lists that decides where a payment belongs. */
const readMetadata = () => ({
  ...captureOwner(),
  categories: getCachedCategories().map(({ id, type, name }) => [id, type, name]),
  accounts: getCachedAccounts().map(({ id, name, type, group_type, is_default, card_number, currency }) => [
    id,
    name,
    type,
    group_type,
    is_default,
    card_number,
    currency,
  ]),
})
