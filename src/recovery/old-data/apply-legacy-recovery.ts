import { Failure } from '@/base/failure'
import { assertSameBook } from '@/link/books/same-book'
import { commitRecoveryImport } from '@/storage/old-data/recovery-import'
import type { RecoveryReceipt } from '@/storage/store/meta-values'
import { isSameState } from '../same-state'
import { readLegacySnapshot, SWITCHED, type LegacyRecoveryPreview } from './prepare-legacy-recovery'

/** Does what the preview says, provided that all is still as it was. */
export async function applyLegacyRecovery({
  plan,
  asked,
  identity,
  snapshot: seen,
}: LegacyRecoveryPreview): Promise<RecoveryReceipt> {
  if (!plan) throw new Failure('恢复预览已失效或被修改，请重新核对')
  assertSameBook(identity, SWITCHED)
  const snapshot = await readLegacySnapshot(plan.book_id, asked)
  assertSameBook(identity, SWITCHED)
  if (!isSameState(seen, snapshot)) {
    throw new Failure('云端流水、权限或引用已变化，请重新预览后确认')
  }
  return commitRecoveryImport(plan, snapshot)
}
