import { Failure } from '@/base/failure'
import { finishInSlices } from '@/base/slices'
import type { OutboxEvent } from '@/ledger/outbox-event'
import { digestOfState, readBookState, type LocalBookState } from '../conflicts/book-state'
import type { LocalStore } from '../store/store'
import type { StoreTransaction } from '../store/store-transaction'
import type { OfflineRecoveryEvidence } from './evidence'

/** What all that comes back from a package depends on. */
export interface RestorePlan {
  package_digest: string
  user_id: string
  book_id: string
  /** Names the state of this device's book on which the plan was made. */
  expected_state: string
  /** All that the package has of changes to the records concerned. */
  original_events: OutboxEvent[]
  evidence: OfflineRecoveryEvidence
  expires_at: number
}

/** Ends a restore as soon as it is not the one that the person has just confirmed. */
export const restoreCheck =
  (store: LocalStore, { user_id, expires_at }: RestorePlan, guard: () => void, outdated: string) =>
  () => {
    guard()
    if (user_id !== store.userId || !(Date.now() <= expires_at)) throw new Failure(outdated)
  }

/** The book, when it still is as it was when the plan was made. */
export async function readUnchanged(
  transaction: StoreTransaction,
  { book_id, expected_state }: RestorePlan,
  changed: string,
): Promise<LocalBookState> {
  const state = await readBookState(transaction, book_id)
  const digest = await finishInSlices(digestOfState(state), () => transaction.pause())
  if (digest !== expected_state) throw new Failure(changed)
  return state
}
