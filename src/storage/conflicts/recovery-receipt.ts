import { Failure } from '@/base/failure'
import type { MetaKey } from '../store/meta-keys'
import type { StoredReceipt } from '../store/meta-values'
import type { StoreTransaction } from '../store/store-transaction'

/**
 * Makes a repair once, however often it is confirmed. `signature` is all that the repair depends on: the same key with
 * another content is refused.
 */
export async function repairOnce<Receipt extends { replayed: boolean }>(
  transaction: StoreTransaction,
  key: MetaKey<StoredReceipt<Receipt>>,
  signature: string,
  refusal: string,
  repair: () => Promise<Receipt>,
): Promise<Receipt> {
  const former = await transaction.meta.value(key)
  if (former && former.signature !== signature) throw new Failure(refusal)
  if (former) return { ...former.receipt, replayed: true }
  const receipt = await repair()
  transaction.meta.add(key, { signature, receipt })
  return receipt
}
