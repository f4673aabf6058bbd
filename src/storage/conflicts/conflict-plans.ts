/*
 * Turns a group of refused changes, a server snapshot and a decision into a plan that can be shown
 * and later confirmed, without writing to the ledger. The group and the snapshot are checked
 * first; then adoption returns at once, while resubmission asks resubmitChanges for one new event
 * and its warnings. On confirmation resolveConflictPlan builds the plan again and compares, so the
 * outcome must follow from the arguments, apart from fresh ids and times.
 */
import { Failure } from '@/base/failure'
import type { OutboxAction, OutboxEvent } from '@/ledger/outbox-event'
import type { TransactionPayload } from '@/ledger/types'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import type { SessionIdentity } from '../identity'
import { plainCopy } from '../plain-copy'
import type { ConflictGroup } from './conflict-groups'
import { assertRecoverySnapshot } from './recovery-snapshot'
import { resubmitChanges, type ResubmitPatch } from './resubmission'

export type ConflictDecision = 'ADOPT_SERVER' | 'RESUBMIT_LOCAL'

/** What will happen to a group of refused changes. It is shown before anything is written. */
export interface ConflictPlan {
  plan_id: string
  user_id: string
  book_id: string
  group_key: string
  /** The state of the group on which the person decided. */
  expected_revision: string
  decision: ConflictDecision
  snapshot: RecoverySnapshot
  warnings: string[]
  preview: { action: 'ADOPT_SERVER' | OutboxAction; payload?: TransactionPayload; affected_ids: string[] }
  new_events: OutboxEvent[]
  /**
   * Kept so that the same corrections can be applied when the plan is rebuilt for confirmation.
   */
  requested_patch?: ResubmitPatch
  /** Who prepared it, and in which book. */
  identity?: SessionIdentity
}

export function buildConflictPlan(
  group: ConflictGroup,
  recoverySnapshot: RecoverySnapshot,
  decision: ConflictDecision,
  userId: string,
  requestedPatch?: ResubmitPatch,
): ConflictPlan {
  if (!group.can_resolve) throw new Failure(group.blocked_reason || '当前冲突不允许裁决')
  if (decision !== 'ADOPT_SERVER' && decision !== 'RESUBMIT_LOCAL') throw new Failure('未知冲突处理方式')
  assertRecoverySnapshot(group, recoverySnapshot)

  const snapshot = plainCopy(recoverySnapshot)
  // The plan starts as an adoption with no events, which is also what remains when resubmission
  // finds nothing to send.
  const plan: ConflictPlan = {
    plan_id: crypto.randomUUID(),
    user_id: userId,
    book_id: group.book_id,
    group_key: group.key,
    expected_revision: group.revision,
    decision,
    snapshot,
    warnings: ['本组原操作及后续依赖操作会保留于恢复审计档案。'],
    preview: { action: 'ADOPT_SERVER', affected_ids: group.entity_ids },
    new_events: [],
    requested_patch: requestedPatch && plainCopy(requestedPatch),
  }
  if (decision === 'ADOPT_SERVER') return plan

  const { event, warnings } = resubmitChanges(group, snapshot, plan.requested_patch)
  plan.warnings.push(...warnings)
  // Both sides already agree, so there is nothing to send.
  if (!event) return { ...plan, decision: 'ADOPT_SERVER' }
  const { action, payload } = event
  // Taken from the server's rows, so a transfer lists both legs even if the local change named
  // one.
  const affected_ids = snapshot.transactions.map((row) => row.id)
  return { ...plan, preview: { action, payload: plainCopy(payload), affected_ids }, new_events: [event] }
}
