/*
 * Fills separate refs with the month's insights, its recurring bills and the detection quota, and
 * changes the bills on request. All server work goes through `run` of the shared review, which
 * refuses a second task while one is at work and hands out `current` to tie each awaited request
 * to its task. Loading begins as soon as the composable is set up. Pausing and deleting are shown
 * ahead of the server's answer and undone when `run` gives false.
 */
import { ref, shallowRef } from 'vue'
import { Failure } from '@/base/failure'
import {
  createRecurringBill,
  deleteRecurringBill,
  detectRecurringBills,
  fetchInsights,
  fetchRecurringBillQuota,
  fetchRecurringBills,
  updateRecurringBill,
} from '@/link/assistant/insights'
import { sendWaiting } from '@/link/sync/send-first'
import type { SpendingInsights } from '@/protocol/insights'
import type { RecurringBill, RecurringBillQuota } from '@/protocol/recurring-bills'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { resolveReviewBook, type Review } from '../use-review'
import { readBillForm, type BillForm } from './bill-form'
import { isMonitored } from './bills'

/** What the month tells, and the charges that return in it. */
export function useInsights(review: Review) {
  const { run } = review
  const insights = shallowRef<SpendingInsights>()
  const bills = shallowRef<RecurringBill[]>([])
  // These starting numbers let a detection begin even if the quota was never read.
  const quota = shallowRef<RecurringBillQuota>({ monthly_limit: 5, used_this_month: 0, remaining: 5 })
  const detecting = ref(false)

  const loadInsightsMode = () =>
    run(async (current) => {
      const { id } = await current(resolveReviewBook())
      await current(sendWaiting())
      // The fallback hands back the quota already held, so a failure here costs neither insights
      // nor bills.
      const left = fetchRecurringBillQuota().catch(() => quota.value)
      // The refs are set only once all three have arrived. If the insights or bills fail, the
      // former values stay together rather than half renewed.
      const found = await current(Promise.all([fetchInsights(id), fetchRecurringBills(id), left]))
      insights.value = found[0]
      bills.value = found[1].items
      quota.value = found[2]
    }, '没有读到本月的消费节律与周期账单')

  async function runRecurringBillDetection() {
    detecting.value = true
    await run(async (current) => {
      const { monthly_limit, remaining } = quota.value
      // Checked before any request is sent. With `remaining` at 0 the failure ends the task; at 1
      // the detection goes ahead and the server's answer brings the new count.
      if (remaining <= 0) {
        throw new Failure(
          `本月 AI 智能挖掘额度已用完（每月限 ${monthly_limit} 次）。下月将自动刷新，期间您仍可随时手动添加与编辑周期账单！`,
        )
      }
      const { id } = await current(resolveReviewBook())
      await current(sendWaiting())
      const found = await current(detectRecurringBills(id))
      bills.value = found.items
      quota.value = found.quota
      if (!found.items.length) review.say('流水中还没有发现规律的周期扣费，再记一段时间后可以重试。')
    }, 'AI 智能挖掘周期账单失败')
    detecting.value = false
  }

  // Builds a new array because `bills` is shallow: writing into the old one would not update the
  // page.
  const replace = (changed: RecurringBill) =>
    (bills.value = bills.value.map((bill) => (bill.id === changed.id ? changed : bill)))

  /** Shows at once what is to become of the bills, and takes it back if it does not. */
  async function tryOut(next: RecurringBill[], deed: Parameters<typeof run>[0], otherwise: string) {
    // `run` would refuse anyway while busy, but only after `next` had been shown, and the list
    // would flicker.
    if (review.busy.value) return
    // Needed for the way back, since the next line overwrites the list.
    const former = bills.value
    bills.value = next
    if (!(await run(deed, otherwise))) bills.value = former
  }

  function toggleRecurringBill(bill: RecurringBill) {
    const [action, state] = isMonitored(bill)
      ? (['pause', 'PAUSED'] as const)
      : (['resume', 'CONFIRMED'] as const)
    const next = bills.value.map((other) => (other === bill ? { ...bill, state } : other))
    return tryOut(
      next,
      async (current) =>
        replace(await current(updateRecurringBill(bill.id, { action, version: bill.version }))),
      '更新订阅状态失败',
    )
  }

  async function removeRecurringBill(bill: RecurringBill) {
    const isSure = await showAppConfirm(
      `确定要将「${bill.merchant_name || '该周期账单'}」从周期列表中彻底删除吗？删除后系统将不再自动追踪或推荐此项目。`,
      '删除周期账单',
      '🗑',
      '确认删除',
    )
    if (!isSure) return
    // Filtered after the dialog is answered, so it starts from the bills as they are then.
    const next = bills.value.filter(({ id }) => id !== bill.id)
    await tryOut(next, (current) => current(deleteRecurringBill(bill.id)), '删除周期账单失败')
  }

  /** Tells whether it is stored. */
  const saveRecurringBillForm = (form: BillForm, edited?: RecurringBill) =>
    run(async (current) => {
      // Read inside the task, so a form that cannot be read fails like a request, before anything
      // is sent.
      const details = readBillForm(form, edited)
      if (edited) return replace(await current(updateRecurringBill(edited.id, details)))
      const book = await current(resolveReviewBook())
      bills.value = [await current(createRecurringBill({ ...details, book_id: book.id })), ...bills.value]
    }, '保存周期账单失败')

  // Stands last because it uses the refs and functions set up above.
  void loadInsightsMode()

  return {
    insights,
    bills,
    quota,
    detecting,
    loadInsightsMode,
    runRecurringBillDetection,
    toggleRecurringBill,
    removeRecurringBill,
    saveRecurringBillForm,
  }
}
