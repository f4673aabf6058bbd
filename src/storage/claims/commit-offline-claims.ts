import { Failure } from '@/base/failure'
import { announce } from '@/platform/events'
import { captureIdentity, isIdentityCurrent } from '../identity'
import { mutateWithStore } from '../outbox'
import type { OfflineClaimReceipt } from '../store/meta-values'
import { resumeOfflineClaims, type OfflineClaimPlan } from './resume-offline-claims'

/** Takes the changes of a lost device into the ledger, as long as its owner has the same book open. */
export async function commitOfflineClaims(plan: OfflineClaimPlan): Promise<OfflineClaimReceipt> {
  const identity = captureIdentity()
  const guard = () => {
    const isOwn = identity.userId === plan.user_id && identity.bookId === plan.book_id
    if (!isOwn || !isIdentityCurrent(identity)) throw new Failure('账号或账本已切换，请重新核验')
  }
  const receipt = await mutateWithStore((store) => resumeOfflineClaims(store, plan, guard))
  announce('sync:attachments_changed')
  return receipt
}
