import type { StoreTransaction } from '../store/store-transaction'
import { Failure } from '@/ledger/failure'

export interface RecoveryReceipt {
  receipt_id: string
  /** True when the repair had been made before and nothing was done now. */
  replayed: boolean
  inserted: number
  new_sync_ids: string[]
}

/**
 * Makes a repair once, however often it is confirmed. `signature` is all that the repair depends on: the same key with
 * another content is refused.
 */
export async function repairOnce(
  transaction: StoreTransaction,
  key: string,
  signature: string,
  refusal: string,
  repair: () => Promise<RecoveryReceipt>,
): Promise<RecoveryReceipt> {
  const former = await transaction.meta.value<{ signature: string; receipt: RecoveryReceipt }>(key)
  if (former && former.signature !== signature) throw new Failure(refusal)
  if (former) return { ...former.receipt, replayed: true }
  const receipt = await repair()
  transaction.meta.add({ key, value: { signature, receipt } })
  return receipt
}
