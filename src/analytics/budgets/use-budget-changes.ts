import { shallowRef, watch } from 'vue'
import type { BudgetAddition, BudgetCategoryStatus } from '@/ledger/budgets/category-status'
import { moneyText } from '@/ledger/money-text'
import { adjustBudget, deleteBudget, deleteBudgetAdjustment, setBudget } from '@/link/budgets/budgets'
import type { BudgetScope } from '@/protocol/budgets'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useDeed } from '@/ui/use-deed'
import { normalizeBudgetAmount, type AmountInput } from './budget-amount'
import type { BudgetPage } from './use-budget'

/** The budget that a form is about. Without a category it is the one for everything. */
export interface EditedBudget {
  category_id: string | null
  category_name?: string
  budget_id?: string
  amount: number
}

export type BudgetForm = { kind: 'set' | 'top-up'; budget: EditedBudget } | { kind: 'add' }

export type BudgetChanges = ReturnType<typeof useBudgetChanges>

/** What can be changed on the budget page: one form is open at a time, and one change is made at a time. */
export function useBudgetChanges(page: BudgetPage) {
  const { period, subject, summary, currency, load } = page
  const form = shallowRef<BudgetForm>()
  const { busy, attempt } = useDeed()

  /** Without a category for everything, as far as the page knows that budget. */
  function open(kind: 'set' | 'top-up', category?: BudgetCategoryStatus) {
    if (!summary.value) return
    const overall = { category_id: null, amount: summary.value.overall_budget }
    form.value = { kind, budget: category ? { ...category, amount: category.budget_amount } : overall }
  }

  function openAdding() {
    form.value = { kind: 'add' }
  }

  function close() {
    form.value = undefined
  }

  const scopeOf = (category_id: string | null): BudgetScope => ({
    category_id,
    period_type: period.type,
    year: period.year,
    month: period.type === 'MONTH' ? period.month : null,
  })

  const write = (category_id: string | null, amount: AmountInput) =>
    setBudget({ ...scopeOf(category_id), amount: normalizeBudgetAmount(amount, currency.value) })

  const save = ({ category_id }: EditedBudget, amount: AmountInput) =>
    change('保存预算失败', () => write(category_id, amount))

  const add = (category_id: string, amount: AmountInput) =>
    change('添加分类预算失败', () => write(category_id, amount))

  const topUp = ({ category_id }: EditedBudget, amount: AmountInput, reason: string) =>
    change('追加预算失败', () => {
      const delta = normalizeBudgetAmount(amount, currency.value)
      return adjustBudget({ ...scopeOf(category_id), delta, reason: reason.trim() || undefined })
    })

  async function remove({ budget_id, category_name }: EditedBudget) {
    const question = `确定移除「${category_name}」的预算设置吗？`
    if (!budget_id || !(await isAgreed(question, '删除预算'))) return
    await change('删除失败', () => deleteBudget(budget_id))
  }

  async function removeAddition({ id, reason, delta }: BudgetAddition) {
    const question = [
      '确定要删除这笔追加明细吗？',
      '',
      `追加说明：${reason || '临时追加预算'}`,
      `追加金额：+${currency.value} ${moneyText(delta, currency.value)}`,
      '',
      '删除后对应预算总额将自动扣减。',
    ].join('\n')
    if (!(await isAgreed(question, '删除追加记录'))) return
    const isDone = await change('删除追加记录失败', () => deleteBudgetAdjustment(id))
    if (isDone) showToast('追加记录已成功删除，预算额度已自动扣减')
  }

  /** Tells whether the change was made. What was typed stays until it was. */
  async function change(failed: string, deed: () => Promise<unknown>): Promise<boolean> {
    const sent = form.value
    if (!(await attempt(failed, deed))) return false
    if (form.value === sent) close()
    void load()
    return true
  }

  watch(subject, close)

  return { form, busy, open, openAdding, close, save, add, topUp, remove, removeAddition }
}

const isAgreed = (question: string, title: string) =>
  showAppConfirm(question, title, '🗑️', '确认删除', '取消')
