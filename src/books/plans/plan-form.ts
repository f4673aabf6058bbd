import { whyNot } from '@/base/failure'
import { toMinorUnits } from '@/ledger/money'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { nextCycleStartDate, PLAN_TIMEZONE, todayOfPlan, validateDayOfCycle } from '@/link/plans/due-dates'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'

/** What a plan can book on. */
export interface PlanChoices {
  categories: CategoryRow[]
  accounts: AccountRow[]
}

const DEBT_GROUPS = ['RECEIVABLE', 'PAYABLE']
const DEBT_TYPES = ['BORROW', 'LEND']
const DEBT_NAMES = /借款|债权|欠款|借出|借入/

/** What others owe, or are owed, does not pay a bill. */
export const isEligibleAccount = ({ name, sub_title = '', type = '', group_type = '' }: AccountRow) =>
  !DEBT_GROUPS.includes(group_type.toUpperCase()) &&
  !DEBT_TYPES.includes(type.toUpperCase()) &&
  !DEBT_NAMES.test(`${name} ${sub_title}`)

export function newPlan({ categories, accounts }: PlanChoices): ScheduledPlan {
  const category = categories.find(({ type }) => type === 'EXPENSE')
  const account = accounts[0]
  return {
    id: crypto.randomUUID(),
    title: '',
    icon: '⏰',
    type: 'EXPENSE',
    amount: 100,
    category: category?.name ?? '餐饮',
    category_id: category?.id,
    account: account?.name ?? '微信支付',
    account_id: account?.id,
    cycle: 'MONTHLY',
    dayOfCycle: 1,
    enabled: true,
    timezone: PLAN_TIMEZONE,
    start_date: todayOfPlan({ timezone: PLAN_TIMEZONE }),
  }
}

/** A copy to work on. A plan that knows its category or account by name only gets the id, if there is no doubt. */
export function copyPlan(plan: ScheduledPlan, { categories, accounts }: PlanChoices): ScheduledPlan {
  const sameCategory = categories.filter(({ name, type }) => name === plan.category && type === plan.type)
  const sameAccount = accounts.filter(({ name }) => name === plan.account)
  return {
    ...plan,
    category_id: plan.category_id || onlyId(sameCategory),
    account_id: plan.account_id || onlyId(sameAccount),
  }
}

/** Turns the plan into an expense or an income. Its category gives way to one of that side. */
export function changeType(plan: ScheduledPlan, type: ScheduledPlan['type'], categories: CategoryRow[]) {
  plan.type = type
  const offered = categories.filter((category) => category.type === type)
  const category = offered.find(({ name }) => name === plan.category) ?? offered[0]
  if (category) Object.assign(plan, { category: category.name, category_id: category.id })
}

/** What is still wrong with the plan: the message, and the title above it. */
export function findProblem(
  plan: ScheduledPlan,
  choices: PlanChoices,
  currency: string,
): [message: string, title: string] | undefined {
  if (!plan.title.trim()) return ['请输入计划名称', '提示']
  if (!plan.amount || Number(plan.amount) <= 0) return ['请输入有效金额', '提示']
  const { category, account } = chosenEntries(plan, choices)
  if (!category || !account) return ['请选择有效的分类和账户', '计划待补全']
  const amountProblem = whyNot(() => toMinorUnits(plan.amount, currency))
  if (amountProblem) return [amountProblem, '金额无效']
  const dayProblem = whyNot(() => validateDayOfCycle(plan))
  return dayProblem ? [dayProblem, '提示'] : undefined
}

/** The plan as it is stored, with the names of what it books on. */
export function completePlan(plan: ScheduledPlan, choices: PlanChoices, bookId: string): ScheduledPlan {
  const { category, account } = chosenEntries(plan, choices)
  return {
    ...plan,
    category: category?.name,
    account: account?.name,
    book_id: bookId,
    timezone: plan.timezone || PLAN_TIMEZONE,
  }
}

/** Puts the edited plan in its place. */
export function replacePlan(plans: ScheduledPlan[], edited: ScheduledPlan): ScheduledPlan[] {
  return plans.map((plan) => {
    if (plan.id !== edited.id) return plan
    const keepsRhythm = plan.cycle === edited.cycle && String(plan.dayOfCycle) === String(edited.dayOfCycle)
    return { ...edited, start_date: keepsRhythm ? plan.start_date : startOfNewRhythm(plan) }
  })
}

/** The next period, since the present one is done; a plan that is to begin even later keeps its day. */
function startOfNewRhythm(plan: ScheduledPlan): string {
  const next = nextCycleStartDate(plan)
  return plan.start_date && plan.start_date > next ? plan.start_date : next
}

const chosenEntries = (plan: ScheduledPlan, { categories, accounts }: PlanChoices) => ({
  category: categories.find(({ id, type }) => id === plan.category_id && type === plan.type),
  account: accounts.find(({ id }) => id === plan.account_id),
})

const onlyId = (entries: { id: string }[]) => (entries.length === 1 ? entries[0]!.id : undefined)
