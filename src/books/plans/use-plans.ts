import { forgetPlanError, readPlanStatus } from '@/link/plans/plan-status'
import { runScheduledPlan } from '@/link/plans/run-plans'
import { getCachedPlans, loadScheduledPlans, saveScheduledPlans } from '@/link/plans/scheduled-plans'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import { getActiveBookId } from '@/storage/active-book'
import { live } from '@/storage/live'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { replacePlan } from './plan-form'

/** The plans of one book and what can be done with them. */
export function usePlans() {
  const bookId = getActiveBookId()
  /** Nothing while neither the device nor the server has told. */
  const plans = live(() => getCachedPlans()?.map((plan) => ({ plan, status: readPlanStatus(plan.id) })))
  const { busy: loading, again: load } = useAnswer(loadScheduledPlans)
  const saving = useDeed()
  const booking = useDeed()

  /** Tells whether the change was stored. */
  const save = (change: (plans: ScheduledPlan[]) => ScheduledPlan[]) =>
    saving.attempt('错误', () => saveScheduledPlans(bookId, change))

  const add = (plan: ScheduledPlan) => save((list) => [plan, ...list])

  async function replace(plan: ScheduledPlan) {
    const isStored = await save((list) => replacePlan(list, plan))
    if (isStored) forgetPlanError(plan.id)
    return isStored
  }

  const toggle = ({ id, enabled }: ScheduledPlan) =>
    save((list) => list.map((plan) => (plan.id === id ? { ...plan, enabled: !enabled } : plan)))

  async function remove({ id, title }: ScheduledPlan) {
    const isSure = await showAppConfirm(`确认删除定时记账计划「${title}」吗？`, '删除计划', '🗑️', '删除')
    if (isSure) await save((list) => list.filter((plan) => plan.id !== id))
  }

  async function runNow(plan: ScheduledPlan) {
    const run = async () => {
      const { replayed } = await runScheduledPlan(plan)
      if (replayed) void showAppAlert('本周期已入账，不会重复执行。', '执行结果', '⚡')
      else showToast(`已执行计划【${plan.title}】，账目已保存到本机。`)
    }
    await booking.attempt('错误', run, '定时记账执行失败')
  }

  return {
    bookId,
    plans,
    loading,
    saving: saving.busy,
    running: booking.busy,
    load,
    add,
    replace,
    toggle,
    remove,
    runNow,
  }
}
