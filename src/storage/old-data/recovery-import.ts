import { Failure } from '@/base/failure'
import { recoveryRevision } from '../conflicts/book-state'
import { captureIdentity, isIdentityCurrent } from '../identity'
import { mutateWithStore } from '../outbox'
import { ensureRepositoryReady, withSessionStore } from '../session'
import { importRecoveryPlan, type BookEntryLists, type LegacyRecoveryPlan } from './import-recovery-plan'

/** Names the state of a book on this device, which need not be the active one. */
export async function loadRecoveryRevision(bookId: string): Promise<string> {
  await ensureRepositoryReady()
  const identity = captureIdentity()
  const revision = await withSessionStore((store) => recoveryRevision(store, bookId))
  if (!isIdentityCurrent(identity)) throw new Failure('账号或账本已切换，旧数据恢复准备已取消')
  return revision
}

/** Takes old records into a book as its person has confirmed them. `lists` are those of the book. */
export async function commitRecoveryImport(plan: LegacyRecoveryPlan, lists: BookEntryLists) {
  const identity = captureIdentity()
  if (plan.user_id !== identity.userId) throw new Failure('旧数据恢复计划的账号或准备时账本已改变')
  const guard = () => {
    if (!isIdentityCurrent(identity)) throw new Failure('账号或账本已切换，旧数据恢复已取消')
  }
  return mutateWithStore((store) => importRecoveryPlan(store, plan, lists, guard))
}
