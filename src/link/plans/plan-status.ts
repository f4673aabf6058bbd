import { captureIdentity } from '@/storage/identity'
import { readCopy, writeCopy } from '../copies/local-copies'

/** What became of a plan's last run. */
export interface PlanRunStatus {
  /** The day that was booked last. */
  date?: string
  /** Why the last run failed. */
  error?: string
}

export function planStatusKey(planId: string): string {
  const { userId, bookId } = captureIdentity()
  return `cq_plan_status:${userId}:${bookId}:${planId}`
}

export const readPlanStatus = (planId: string): PlanRunStatus =>
  readCopy<PlanRunStatus>(planStatusKey(planId)) ?? {}

export const writePlanStatus = (planId: string, status: PlanRunStatus) =>
  writeCopy(planStatusKey(planId), status)

/** What was wrong with a plan says nothing about it after it was changed. */
export function forgetPlanError(planId: string) {
  const { date, error } = readPlanStatus(planId)
  if (error) writePlanStatus(planId, { date })
}
