/*
 * Reads the month's insights and recurring bills for one book, and lets the person detect, pause,
 * edit and delete those bills. A single answer from `useAnswer` holds both; `show` swaps the bills
 * inside it, while the quota has a ref of its own. Changes pass through `change` of the drafting
 * review, whose result decides whether the new list stays. Pausing and deleting show their outcome
 * first and go back if the deed fails; storing a form waits for the server.
 */
import { computed, ref, shallowRef } from 'vue'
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
import type { RecurringBill, RecurringBillQuota } from '@/protocol/recurring-bills'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { resolveDraftingBook, type Drafting } from '../drafts/use-drafting'
import { readBillForm, type BillForm } from './bill-form'
import { isMonitored } from './bills'

/** What the month tells, and the charges that return in it. */
export function useInsights(review: Drafting) {
  const { change } = review
  const {
    answer: told,
    failure,
    again: loadInsightsMode,
  } = useAnswer(ask, '没有读到本月的消费节律与周期账单')
  const insights = computed(() => told.value?.insights)
  const bills = computed(() => told.value?.bills ?? [])
  const quota = shallowRef<RecurringBillQuota>({ monthly_limit: 5, used_this_month: 0, remaining: 5 })
  const detecting = ref(false)

  async function ask() {
    const { id } = await resolveDraftingBook()
    // What still waits on this device goes out first, so the server can count it in its answer.
    await sendWaiting()
    // A failed quota read becomes undefined, so it cannot make `Promise.all` reject. The insights
    // and bills still arrive, and the quota known before stays.
    const left = fetchRecurringBillQuota().catch(() => undefined)
    const found = await Promise.all([fetchInsights(id), fetchRecurringBills(id), left])
    quota.value = found[2] ?? quota.value
    return { insights: found[0], bills: found[1].items }
  }

  // Keeps the insights and swaps only the bills. Without an answer yet the spread adds nothing,
  // and `insights` stays undefined.
  const show = (changed: RecurringBill[]) => (told.value = { ...told.value!, bills: changed })

  async function runRecurringBillDetection() {
    detecting.value = true
    const isDone = await change('AI 智能挖掘周期账单失败', async () => {
      const { monthly_limit, remaining } = quota.value
      // Thrown inside the deed, so a used-up quota ends like a failed request: `isDone` is falsy
      // and everything is read again, which also renews the count.
      if (remaining <= 0) {
        throw new Failure(
          `本月 AI 智能挖掘额度已用完（每月限 ${monthly_limit} 次）。下月将自动刷新，期间您仍可随时手动添加与编辑周期账单！`,
        )
      }
      const { id } = await resolveDraftingBook()
      await sendWaiting()
      const found = await detectRecurringBills(id)
      show(found.items)
      quota.value = found.quota
      if (!found.items.length) review.say('流水中还没有发现规律的周期扣费，再记一段时间后可以重试。')
    })
    detecting.value = false
    if (!isDone) void loadInsightsMode()
  }

  const replace = (changed: RecurringBill) =>
    show(bills.value.map((bill) => (bill.id === changed.id ? changed : bill)))

  /** Shows at once what is to become of the bills, and takes it back if it does not. */
  async function tryOut(next: RecurringBill[], failed: string, deed: () => Promise<unknown>) {
    // Must come before `show`, or the list would change for a deed that cannot begin.
    if (review.busy.value) return
    const former = bills.value
    show(next)
    if (await change(failed, deed)) return
    show(former)
    void loadInsightsMode()
  }

  function toggleRecurringBill(bill: RecurringBill) {
    const [action, state] = isMonitored(bill)
      ? (['pause', 'PAUSED'] as const)
      : (['resume', 'CONFIRMED'] as const)
    // Compares objects, not ids: `bill` has to come from the current list, or nothing changes
    // until the server answers.
    const next = bills.value.map((other) => (other === bill ? { ...bill, state } : other))
    return tryOut(next, '更新订阅状态失败', async () =>
      replace(await updateRecurringBill(bill.id, { action, version: bill.version })),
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
    const next = bills.value.filter(({ id }) => id !== bill.id)
    await tryOut(next, '删除周期账单失败', () => deleteRecurringBill(bill.id))
  }

  /** Tells whether it is stored. */
  const saveRecurringBillForm = (form: BillForm, edited?: RecurringBill) =>
    change('保存周期账单失败', async () => {
      const details = readBillForm(form, edited)
      if (edited) return replace(await updateRecurringBill(edited.id, details))
      const book = await resolveDraftingBook()
      // The list is read after the awaited creation, so bills that changed meanwhile are kept
      // behind the new one.
      return show([await createRecurringBill({ ...details, book_id: book.id }), ...bills.value])
    })

  return {
    insights,
    bills,
    quota,
    failure,
    detecting,
    loadInsightsMode,
    runRecurringBillDetection,
    toggleRecurringBill,
    removeRecurringBill,
    saveRecurringBillForm,
  }
}
