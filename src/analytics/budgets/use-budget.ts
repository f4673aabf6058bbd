import { computed, onBeforeUnmount, onMounted, reactive, ref, shallowRef, watch } from 'vue'
import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import { getCurrentBookCurrency } from '@/link/books/books'
import { fetchBudgetSummary, getLocalBudgetSummary } from '@/link/budgets/budgets'
import { ensureFinancialProjection } from '@/link/figures/financial-projection'
import { createDisposables } from '@/platform/disposables'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { friendlyErrorText } from '@/ui/dialogs/dialogs'
import { thisMonth, type ChosenPeriod } from './budget-period'

const CHANGES = [
  'sync:outbox_changed',
  'sync:delta_applied',
  'sync:completed',
  'sync:conflicts_changed',
  'sync:bootstrap_completed',
  'projection:updated',
  'budget:updated',
  'online',
]
const OTHER_LEDGER = ['sync:book_changed', 'auth:login', 'auth:logout']

export type BudgetPage = ReturnType<typeof useBudget>

/**
 * The budgets of a chosen month or year, kept up to date while the page is shown. `onAnother` hears that the page turns
 * to another period or book.
 */
export function useBudget(shown: () => boolean, onAnother: () => void) {
  const period = reactive<ChosenPeriod>({ type: 'MONTH', ...thisMonth() })
  const summary = shallowRef<BudgetSummary>()
  const loading = ref(false)
  const problem = ref('')
  const scope = createDisposables()
  let latestLoad = 0

  const currency = computed(() => summary.value?.currency ?? getCurrentBookCurrency())

  async function load() {
    const turn = ++latestLoad
    const identity = captureIdentity()
    const isWanted = () => turn === latestLoad && isIdentityCurrent(identity)
    loading.value = true
    problem.value = ''
    void follow()
    try {
      const found = await fetchBudgetSummary(period.type, period.year, period.month)
      if (isWanted() && shown()) show(found)
    } catch (error) {
      const { message } = error as Error
      if (isWanted()) problem.value = friendlyErrorText(message || '预算暂不可用，请稍后重试')
    } finally {
      if (turn === latestLoad) loading.value = false
    }
  }

  function showKnown() {
    if (!shown()) return
    show(getLocalBudgetSummary(period.type, period.year, period.month))
    if (summary.value) problem.value = ''
    else if (!loading.value) problem.value ||= '预算基线待更新或存在待核对账目；基本记账仍可正常使用。'
  }

  /** Figures never give way to older ones: until newer ones come, those on the page stay as what they were. */
  function show(found?: BudgetSummary) {
    const former = summary.value
    const isOlder = former && !(found && found.observed_seq >= former.observed_seq)
    summary.value = isOlder ? { ...former, coverage: { ...former.coverage, source: 'snapshot' } } : found
  }

  async function follow() {
    if (!shown()) return
    showKnown()
    await ensureFinancialProjection().catch(() => {})
    showKnown()
  }

  function startAnew() {
    onAnother()
    latestLoad++
    summary.value = undefined
    if (shown()) void load()
  }

  function open() {
    Object.assign(period, thisMonth())
    startAnew()
  }

  watch(period, startAnew)
  watch(shown, (isShown) => isShown && open())
  onMounted(() => {
    for (const change of CHANGES) scope.on(window, change, () => void follow())
    for (const change of OTHER_LEDGER) scope.on(window, change, startAnew)
    if (shown()) open()
  })
  onBeforeUnmount(() => {
    latestLoad++
    scope.dispose()
  })

  return { period, summary, currency, loading, problem, load }
}
