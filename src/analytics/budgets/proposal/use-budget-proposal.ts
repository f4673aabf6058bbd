import { onScopeDispose, ref, watch } from 'vue'
import { forecastSavings } from '@/ledger/budgets/forecast'
import { applyAiBudget, generateBudgetWithAi } from '@/link/budgets/budgets'
import type { AiBudgetProposal, AiBudgetRequest, ProposedBudget } from '@/protocol/budgets'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { outlast } from '@/ui/outlast'
import { useDeed } from '@/ui/use-deed'
import type { BudgetPage } from '../use-budget'
import { redistribute } from './redistribute'

export type Strategy = AiBudgetRequest['strategy']

/** What a field for numbers holds; an empty one holds no number. */
export type TypedAmount = number | ''

interface EditedProposal extends Omit<AiBudgetProposal, 'overall_suggested_budget' | 'categories'> {
  overall_suggested_budget: TypedAmount
  categories: (Omit<ProposedBudget, 'suggested_amount'> & { suggested_amount: TypedAmount })[]
}

export type ProposalOfPage = ReturnType<typeof useBudgetProposal>

/** A budget that the server makes from the family's past, and that the person reshapes before it counts. */
export function useBudgetProposal({ period, subject, load }: BudgetPage) {
  const isOpen = ref(false)
  const strategy = outlast('budget strategy', () => ref<Strategy>('BALANCED'))
  const proposal = ref<EditedProposal>()
  const generation = useDeed()
  const { busy: applying, attempt } = useDeed()

  function open() {
    isOpen.value = true
    void generate()
  }

  function close() {
    isOpen.value = false
  }

  async function generate(wanted = strategy.value) {
    strategy.value = wanted
    const { type: period_type, year, month } = period
    const wishes = { period_type, year, month: period_type === 'MONTH' ? month : null, strategy: wanted }
    // The newest wishes count.
    generation.giveUp()
    await generation.attempt(
      '生成失败',
      async (current) => (proposal.value = await current(generateBudgetWithAi(wishes))),
      'AI 预算生成失败，请稍后重试',
    )
  }

  const amounts = () => proposal.value!.categories.map(({ suggested_amount }) => Number(suggested_amount))

  /** The proportions that the person saw when they began to type: on its way to 1500 a figure passes 1 and 15. */
  let proportions: number[] = []

  function keepProportions() {
    proportions = amounts()
  }

  function setOverall(amount: TypedAmount) {
    const plan = proposal.value!
    plan.overall_suggested_budget = amount
    if (!(Number(amount) > 0) || !plan.categories.length) return
    const shares = redistribute(Number(amount), proportions)
    plan.categories.forEach((category, index) => (category.suggested_amount = shares[index]!))
    forecast(plan)
  }

  function setAmount(index: number, amount: TypedAmount) {
    proposal.value!.categories[index]!.suggested_amount = amount
    addUp(proposal.value!)
  }

  async function remove(index: number) {
    const plan = proposal.value!
    const category = plan.categories[index]!
    const isConfirmed = await showAppConfirm(
      `确定从本次 AI 预算方案中移除「${category.category_name || '该'}」分类吗？\n移除后建议总预算将自动扣减其额度。`,
      '删除推荐分类',
      '🗑️',
      '确认删除',
      '取消',
    )
    if (!isConfirmed) return
    plan.categories = plan.categories.filter((other) => other !== category)
    addUp(plan)
  }

  function addUp(plan: EditedProposal) {
    plan.overall_suggested_budget = Math.round(amounts().reduce((sum, amount) => sum + amount, 0))
    forecast(plan)
  }

  async function apply() {
    if (!proposal.value) return
    const { period_type, year, month, overall_suggested_budget, categories } = proposal.value
    const plan = {
      period_type,
      year,
      month,
      overall_amount: Number(overall_suggested_budget),
      categories: categories
        .filter(({ category_id }) => category_id)
        .map(({ category_id, suggested_amount, rationale }) => ({
          category_id,
          amount: Number(suggested_amount),
          notes: rationale,
        })),
    }
    if (!(await attempt('应用失败', () => applyAiBudget(plan)))) return
    close()
    void load()
    showToast('AI 推荐预算已成功应用。')
  }

  onScopeDispose(() => generation.giveUp())
  watch(subject, () => {
    generation.giveUp()
    close()
    proposal.value = undefined
  })

  return {
    isOpen,
    strategy,
    proposal,
    generating: generation.busy,
    applying,
    open,
    close,
    generate,
    keepProportions,
    setOverall,
    setAmount,
    remove,
    apply,
  }
}

function forecast(plan: EditedProposal) {
  const usual = plan.categories.reduce((sum, { avg_spent }) => sum + avg_spent, 0)
  plan.predicted_monthly_savings = forecastSavings(usual, Number(plan.overall_suggested_budget))
}
