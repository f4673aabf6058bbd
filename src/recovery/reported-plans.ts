import { canonicalJson } from '@/base/canonical-json'
import { Failure } from '@/base/failure'

export const PLAN_VALID_MS = 120_000

/**
 * Keeps what a repair would write beside the report that a person reads. They confirm that very report, as it was made,
 * once and within two minutes.
 */
export function reportedPlans<Report extends object, Plan extends { expires_at: number }>(outdated: string) {
  const plans = new WeakMap<Report, { plan: Plan; signature: string }>()
  return {
    keep(report: Report, plan: Plan): Report {
      plans.set(report, { plan, signature: canonicalJson(report) })
      return report
    },
    find(report: Report): Plan {
      const found = plans.get(report)
      const isValid = found?.signature === canonicalJson(report) && Date.now() <= found.plan.expires_at
      if (!isValid) throw new Failure(outdated)
      return found.plan
    },
    forget: (report: Report) => void plans.delete(report),
  }
}
