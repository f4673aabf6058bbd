import { deepEqual } from '@/base/deep-equal'
import { Failure } from '@/base/failure'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import { tellChange } from '@/storage/live'
import { readCopiedList, readCopy } from '../copies/local-copies'
import { makingRoom } from '../copies/making-room'
import { scopedStorageKey } from '../copies/scoped-keys'

/** The plans of the active book on this device, with the ids of those changed here that the server has yet to hear of. */
export interface StoredPlans {
  plans: ScheduledPlan[]
  changed: string[]
}

export const NO_PLANS: StoredPlans = { plans: [], changed: [] }

/** Older installs showed what plans are with these. */
const DEMONSTRATIONS = ['p_rent', 'p_salary', 'p_vip']

const plansKey = () => scopedStorageKey('cq_scheduled_plans')
const changesKey = () => `${plansKey()}:dirty`

/** Nothing when the device has never had the list of this book. */
export function readPlans(): StoredPlans | undefined {
  const plans = readCopiedList<ScheduledPlan>(plansKey())
  if (!plans) return undefined
  const changed = readCopy<string[] | number>(changesKey()) ?? []
  // Older installs only noted that there are changes.
  return { plans: realPlans(plans), changed: Array.isArray(changed) ? changed : plans.map(({ id }) => id) }
}

/** Changes the list as a person would, and notes what must be sent. */
export function changePlans(change: (plans: ScheduledPlan[]) => ScheduledPlan[]): ScheduledPlan[] {
  const { plans: former, changed } = readPlans() ?? NO_PLANS
  const plans = realPlans(change(former))
  const differing = [...former, ...plans].filter(({ id }) => !isSame(id, former, plans)).map(({ id }) => id)
  try {
    writePlans({ plans, changed: [...new Set([...changed, ...differing])] })
  } catch {
    throw new Failure('本机存储空间不足，计划没有保存。请清理后重试。')
  }
  return plans
}

/** Takes in the list that the server holds since it heard of `sent`. What was changed here after that stays. */
export function takeConfirmedPlans(confirmed: ScheduledPlan[], sent: StoredPlans) {
  const now = readPlans() ?? NO_PLANS
  const changed = now.changed.filter((id) => !isSame(id, sent.plans, now.plans))
  writePlans({ plans: mergePlans(confirmed, { plans: now.plans, changed }), changed })
}

/** The server's list with what was changed here: new plans first, edited ones in their places, deleted ones gone. */
export function mergePlans(theirs: ScheduledPlan[], { plans, changed }: StoredPlans): ScheduledPlan[] {
  const own = plans.filter(({ id }) => changed.includes(id))
  const added = own.filter(({ id }) => !theirs.some((plan) => plan.id === id))
  const kept = theirs.flatMap((plan) =>
    changed.includes(plan.id) ? own.filter(({ id }) => id === plan.id) : plan,
  )
  return [...added, ...kept]
}

export const realPlans = (plans: ScheduledPlan[]) =>
  plans.filter((plan) => plan?.id && !DEMONSTRATIONS.includes(plan.id))

function writePlans({ plans, changed }: StoredPlans) {
  makingRoom(() => {
    // The note comes first: a change without one would never be sent.
    if (changed.length) localStorage.setItem(changesKey(), JSON.stringify(changed))
    else localStorage.removeItem(changesKey())
    localStorage.setItem(plansKey(), JSON.stringify(plans))
  })
  tellChange()
}

function isSame(id: string, plans: ScheduledPlan[], others: ScheduledPlan[]): boolean {
  const [plan, other] = [plans, others].map((list) => list.find((entry) => entry.id === id))
  return deepEqual(plan, other)
}
