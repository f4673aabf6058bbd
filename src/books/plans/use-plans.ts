import { onBeforeUnmount, ref, shallowRef } from 'vue'
import { forgetPlanError, readPlanStatus, type PlanRunStatus } from '@/link/plans/plan-status'
import { runScheduledPlan } from '@/link/plans/run-plans'
import type { ScheduledPlan } from '@/link/plans/scheduled-plan'
import { getCachedPlans, loadScheduledPlans, saveScheduledPlans } from '@/link/plans/scheduled-plans'
import { onPlansReplaced } from '@/link/plans/stored-plans'
import { createDisposables } from '@/platform/disposables'
import { getActiveBookId } from '@/storage/active-book'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { replacePlan } from './plan-form'

export interface ListedPlan {
  plan: ScheduledPlan
  status: PlanRunStatus
}

const RUNS = ['transaction-created', 'scheduled:needs-review']

/** The plans of one book and what can be done with them. `onBooked` hears that a record was made. */
export function usePlans(onBooked: () => void) {
  const bookId = getActiveBookId()
  /** Nothing while neither the device nor the server has told. */
  const plans = shallowRef<ListedPlan[]>()
  const loading = ref(true)
  const running = ref(false)
  const scope = createDisposables()

  function show(list = getCachedPlans()) {
    plans.value = list?.map((plan) => ({ plan, status: readPlanStatus(plan.id) }))
  }

  async function load() {
    loading.value = true
    await loadScheduledPlans().catch((error) => console.warn('[Plans] 定时计划读取失败:', error))
    show()
    loading.value = false
  }

  /** Tells whether the change was stored. */
  async function save(change: (plans: ScheduledPlan[]) => ScheduledPlan[]): Promise<boolean> {
    try {
      show(await saveScheduledPlans(bookId, change))
      return true
    } catch (error) {
      void showAppAlert((error as Error).message, '错误', '❌')
      return false
    }
  }

  const add = (plan: ScheduledPlan) => save((list) => [plan, ...list])

  async function replace(plan: ScheduledPlan) {
    const isStored = await save((list) => replacePlan(list, plan))
    if (isStored) forgetPlanError(plan.id)
    show()
    return isStored
  }

  const toggle = ({ id, enabled }: ScheduledPlan) =>
    save((list) => list.map((plan) => (plan.id === id ? { ...plan, enabled: !enabled } : plan)))

  async function remove({ id }: ScheduledPlan) {
    const isSure = await showAppConfirm('确认删除此定时记账计划吗？', '删除计划', '🗑️', '删除')
    if (isSure) await save((list) => list.filter((plan) => plan.id !== id))
  }

  async function runNow(plan: ScheduledPlan) {
    if (running.value) return
    running.value = true
    try {
      const { replayed } = await runScheduledPlan(plan)
      show()
      const outcome = replayed
        ? '本周期已入账，不会重复执行。'
        : `已执行计划【${plan.title}】，账目已保存到本机。`
      void showAppAlert(outcome, '执行结果', '⚡')
      onBooked()
    } catch (error) {
      void showAppAlert((error as Error).message || '定时记账执行失败', '错误', '❌')
    } finally {
      running.value = false
    }
  }

  scope.add(onPlansReplaced(() => show()))
  for (const run of RUNS) scope.on(window, run, () => show())
  onBeforeUnmount(scope.dispose)
  show()
  void load()

  return { bookId, plans, loading, running, load, add, replace, toggle, remove, runNow }
}
