import { Failure } from '@/base/failure'
import { announce } from '@/platform/events'
import { captureIdentity, isIdentityCurrent } from '../identity'
import { mutateWithStore } from '../outbox'
import { resumeOfflineClaims, type OfflineClaimPlan } from './resume-offline-claims'

/** Takes the changes of a lost device into the active book. */
export async function commitOfflineClaims(plan: OfflineClaimPlan) {
  const guard = guardOwnPlan(plan)
  const receipt = await mutateWithStore((store) => resumeOfflineClaims(store, plan, guard))
  announce('sync:attachments_changed')
  return receipt
}

/** Lets a repair go on as long as its user and its book are the present ones. */
export function guardOwnPlan({ user_id, book_id }: { user_id: string; book_id: string }): () => void {
  const identity = captureIdentity()
  const guard = () => {
    const isOwn = identity.userId === user_id && identity.bookId === book_id && isIdentityCurrent(identity)
    if (!isOwn) throw new Failure('账号或账本已切换，请重新核验')
  }
  guard()
  return guard
}
