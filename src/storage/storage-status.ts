import { Failure } from '@/base/failure'
import { captureIdentity, isIdentityCurrent } from './identity'
import { bootstrapState } from './mirror/bootstrap'
import { withSessionStore } from './session'
import { storageCounts, type StorageCounts } from './store/stored-records'

/** How much room this device has and uses, as far as the browser tells, and how much of the ledger is in it. */
export interface StorageStatus extends StorageCounts, StorageEstimate {
  /** The browser has promised to keep the ledger when it needs room. */
  persisted: boolean
  /** The whole active book has been downloaded. */
  full_book_ready: boolean
}

export async function getStorageStatus(): Promise<StorageStatus> {
  const identity = captureIdentity()
  const { bookId } = identity
  // Pages without encryption have no such manager.
  const manager: StorageManager | undefined = navigator.storage
  const [estimate, persisted, counts, download] = await Promise.all([
    manager?.estimate?.(),
    manager?.persisted?.(),
    withSessionStore((store) => storageCounts(store, bookId)),
    withSessionStore((store) => bootstrapState(store, bookId)),
  ])
  if (!isIdentityCurrent(identity)) throw new Failure('账号或账本已切换，请重新检查存储')
  return {
    ...estimate,
    ...counts,
    persisted: persisted ?? false,
    full_book_ready: download?.completed ?? false,
  }
}
