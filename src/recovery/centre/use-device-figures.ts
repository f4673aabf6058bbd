import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { listStaleDispatches } from '@/storage/delivery'
import { captureIdentity, captureOwner, isIdentityCurrent } from '@/storage/identity'
import { getSyncCursor } from '@/storage/intake'
import { listLeftChanges } from '@/storage/leave-book'
import { live } from '@/storage/live'
import { ensureRepositoryReady, getRepositoryRevision } from '@/storage/session'
import { getStorageStatus, type StorageStatus } from '@/storage/storage-status'
import { readRecordsOf } from '@/storage/views'

/** What this device holds of the active book and of the way to the server. */
export interface DeviceFigures {
  records: number
  cursor: number
  /** Changes that were sent a while ago and never answered. */
  unanswered: OutboxEvent[]
  /** Changes in books that the person had to leave, which the server has not confirmed. */
  left: OutboxEvent[]
  storage: StorageStatus
}

/** The figures follow the ledger. When it can't be read, the last ones stay, and `isOutdated` says so. */
export function useDeviceFigures() {
  const figures = shallowRef<DeviceFigures>()
  const isOutdated = ref(false)
  let latest = 0

  async function refresh() {
    const identity = captureIdentity()
    const reading = ++latest
    const isWanted = () => reading === latest && isIdentityCurrent(identity)
    try {
      const found = await readFigures()
      if (!isWanted()) return
      figures.value = found
      isOutdated.value = false
    } catch (error) {
      if (!isWanted()) return
      isOutdated.value = true
      console.warn('同步中心暂时无法读取本地状态:', error)
    }
  }

  watch(live(captureOwner), () => (figures.value = undefined))
  watch(live(getRepositoryRevision), refresh, { immediate: true })
  onScopeDispose(() => latest++)

  return { figures, isOutdated, refresh }
}

async function readFigures(): Promise<DeviceFigures> {
  await ensureRepositoryReady()
  const [storage, left] = await Promise.all([getStorageStatus(), listLeftChanges()])
  return {
    records: readRecordsOf().length,
    cursor: getSyncCursor(),
    unanswered: listStaleDispatches(),
    left,
    storage,
  }
}
