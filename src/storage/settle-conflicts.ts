import { Failure } from '@/base/failure'
import { announce } from '@/platform/events'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { getActiveBookId } from './active-book'
import { listConflictGroups, type ConflictGroup } from './conflicts/conflict-groups'
import { buildConflictPlan, type ConflictDecision, type ConflictPlan } from './conflicts/conflict-plans'
import { resolveConflictPlan } from './conflicts/resolve-conflict-plan'
import type { ResubmitPatch } from './conflicts/resubmission'
import { captureIdentity, isIdentityCurrent } from './identity'
import { mutateWithStore } from './outbox'
import { ensureRepositoryReady, withSessionStore } from './session'

/** What a person has to decide, in groups of changes that belong together. */
export async function loadConflictGroups(bookId = getActiveBookId()): Promise<ConflictGroup[]> {
  await ensureRepositoryReady()
  const identity = captureIdentity()
  const groups = await withSessionStore((store) => listConflictGroups(store, bookId))
  if (!isIdentityCurrent(identity)) throw new Failure('账号或账本已切换，已取消旧冲突列表')
  return groups
}

/** Works out what a decision would do. Nothing is written yet. */
export async function prepareConflictPlan(
  groupKey: string,
  snapshot: RecoverySnapshot,
  decision: ConflictDecision,
  requestedPatch?: ResubmitPatch,
): Promise<ConflictPlan> {
  const identity = captureIdentity()
  const groups = await loadConflictGroups(identity.bookId)
  if (!isIdentityCurrent(identity)) throw new Failure('账号或账本已切换，已取消旧冲突准备')
  const group = groups.find(({ key }) => key === groupKey)
  if (!group) throw new Failure('冲突组已不存在，请刷新同步中心')
  return { ...buildConflictPlan(group, snapshot, decision, identity.userId, requestedPatch), identity }
}

export async function applyConflictPlan(plan: ConflictPlan) {
  const { identity, book_id, user_id } = plan
  const isOwn = identity?.bookId === book_id && identity.userId === user_id && isIdentityCurrent(identity)
  if (!isOwn) throw new Failure('确认页面的账号或账本已改变，请重新准备')
  const guard = () => {
    if (!isIdentityCurrent(identity)) throw new Failure('账号或账本已切换，恢复确认已取消')
  }
  const receipt = await mutateWithStore((store) => resolveConflictPlan(store, plan, guard))
  announce('sync:conflicts_changed', { book_id, user_id })
  return receipt
}
