import { computed, reactive, toRef } from 'vue'
import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import type { BudgetPeriodType } from '@/ledger/budgets/period'
import { getCurrentBookCurrency } from '@/link/books/books'
import { fetchBudgetSummary, getLocalBudgetSummary } from '@/link/budgets/budgets'
import { ensureFinancialProjection } from '@/link/figures/financial-projection'
import { live } from '@/storage/live'
import { outlast } from '@/ui/outlast'
import { useAnswer } from '@/ui/use-answer'
import { thisMonth } from './budget-period'

export type BudgetPage = ReturnType<typeof useBudget>

/** The budgets of a chosen month or year. The page opens at the present one. */
export function useBudget() {
  const kept = outlast('budget type', () => reactive({ type: 'MONTH' as BudgetPeriodType }))
  const period = reactive({ type: toRef(kept, 'type'), ...thisMonth() })
  /** Everything on the page begins anew with another one. */
  const subject = live(() => ({ ...period }))

  const known = live(() => getLocalBudgetSummary(period.type, period.year, period.month))
  const latest = computed<{ subject: object; summary?: BudgetSummary }>((former) => ({
    subject: subject.value,
    summary: former?.subject === subject.value ? newerOf(former.summary, known.value) : known.value,
  }))
  const summary = computed(() => latest.value.summary)
  const currency = live(() => summary.value?.currency ?? getCurrentBookCurrency())

  /** What the server adds is kept on the device, and so arrives in the reading above. */
  const { busy, failure, again } = useAnswer(async (signal) => {
    const { type, year, month } = period
    await ensureFinancialProjection()
    signal.throwIfAborted()
    await fetchBudgetSummary(type, year, month)
  }, '预算暂不可用，请稍后重试')
  const problem = computed(() => failure.value || '预算基线待更新或存在待核对账目；基本记账仍可正常使用。')

  return { period, subject, summary, currency, loading: busy, problem, load: again }
}

/** Figures never give way to older ones: until newer ones come, those on the page stay as what they were. */
function newerOf(former?: BudgetSummary, found?: BudgetSummary): BudgetSummary | undefined {
  if (!former || (found && found.observed_seq >= former.observed_seq)) return found
  return { ...former, coverage: { ...former.coverage, source: 'snapshot' } }
}
