import { computed, reactive, watch } from 'vue'
import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import { getCurrentBookCurrency } from '@/link/books/books'
import { fetchBudgetSummary, getLocalBudgetSummary } from '@/link/budgets/budgets'
import { ensureFinancialProjection } from '@/link/figures/financial-projection'
import { captureOwner } from '@/storage/identity'
import { live } from '@/storage/live'
import { useRequest } from '@/ui/use-request'
import { thisMonth, type ChosenPeriod } from './budget-period'

export type BudgetPage = ReturnType<typeof useBudget>

/** The budgets of a chosen month or year. */
export function useBudget(shown: () => boolean) {
  const period = reactive<ChosenPeriod>({ type: 'MONTH', ...thisMonth() })
  /** Everything on the page begins anew with another one. */
  const subject = live(() => ({ ...period, isShown: shown(), owner: captureOwner() }))

  const known = live(() => getLocalBudgetSummary(period.type, period.year, period.month))
  const latest = computed<{ subject: object; summary?: BudgetSummary }>((former) => ({
    subject: subject.value,
    summary: former?.subject === subject.value ? newerOf(former.summary, known.value) : known.value,
  }))
  const summary = computed(() => latest.value.summary)
  const currency = live(() => summary.value?.currency ?? getCurrentBookCurrency())

  const { busy, failure, ask } = useRequest({ afterSync: load })
  const problem = computed(() => failure.value || '预算基线待更新或存在待核对账目；基本记账仍可正常使用。')

  /** What the server adds is kept on the device, and so arrives in the reading above. */
  async function load() {
    if (!shown()) return
    await ask(async (current) => {
      await current(ensureFinancialProjection())
      await fetchBudgetSummary(period.type, period.year, period.month)
    }, '预算暂不可用，请稍后重试')
  }

  watch(shown, () => Object.assign(period, thisMonth()))
  watch(subject, load, { immediate: true })

  return { period, subject, summary, currency, loading: busy, problem, load }
}

/** Figures never give way to older ones: until newer ones come, those on the page stay as what they were. */
function newerOf(former?: BudgetSummary, found?: BudgetSummary): BudgetSummary | undefined {
  if (!former || (found && found.observed_seq >= former.observed_seq)) return found
  return { ...former, coverage: { ...former.coverage, source: 'snapshot' } }
}
