import { Type, type Static } from 'typebox'
import { Amount } from './fields'

const NO_PERIOD = { otherwise: '预算周期无效' }

const Period = {
  period_type: Type.Enum(['MONTH', 'YEAR'], NO_PERIOD),
  year: Type.Integer(NO_PERIOD),
  /** Null for a year. */
  month: Type.Optional(Type.Union([Type.Integer(), Type.Null()], NO_PERIOD)),
}

/** Which budget is meant: of a month or a year, for one category or, with null, for everything. */
const Scope = {
  ...Period,
  category_id: Type.Optional(
    Type.Union([Type.String(), Type.Null()], { otherwise: '预算只能设在现有的支出分类上' }),
  ),
}

export type BudgetScope = Pick<BudgetSetRequest, keyof typeof Scope>

/** Sets the planned amount. What was added to it later stays. */
export type BudgetSetRequest = Static<typeof BudgetSetRequest>
export const BudgetSetRequest = Type.Object({ ...Scope, amount: Amount })

/** Adds to what may be spent, each time anew. */
export type BudgetAdjustRequest = Static<typeof BudgetAdjustRequest>
export const BudgetAdjustRequest = Type.Object({
  ...Scope,
  delta: Amount,
  reason: Type.Optional(Type.String({ maxLength: 200, otherwise: '追加原因最多 200 个字' })),
})

/** Asks for a budget made from what the family has spent so far. It writes nothing. */
export type AiBudgetRequest = Static<typeof AiBudgetRequest>
export const AiBudgetRequest = Type.Object({
  ...Period,
  strategy: Type.Enum(['BALANCED', 'AGGRESSIVE', 'CONSERVATIVE']),
})

export interface AiBudgetProposal extends Pick<AiBudgetRequest, 'period_type' | 'year' | 'month'> {
  overall_suggested_budget: number
  predicted_monthly_savings: number
  financial_health_score: number
  insights: string[]
  categories: ProposedBudget[]
}

export interface ProposedBudget {
  /** Empty for what has none: it belongs to the budget of everything alone. */
  category_id: string
  category_name: string
  category_icon?: string
  suggested_amount: number
  /** What a month or a year has cost on average. */
  avg_spent: number
  /** Where the amount comes from, in words. */
  rationale: string
  /** Something was spent on it in each month. */
  is_essential: boolean
}

/** A whole proposal: the budget of everything, and those of some categories. */
export type AiBudgetApplyRequest = Static<typeof AiBudgetApplyRequest>
export const AiBudgetApplyRequest = Type.Object({
  ...Period,
  overall_amount: Amount,
  categories: Type.Optional(
    Type.Array(
      Type.Object({ category_id: Type.String(), amount: Amount, notes: Type.Optional(Type.String()) }),
      { maxItems: 500 },
    ),
  ),
})

/** Answers every change of budgets. Figures are true to it when they have reached its sequence. */
export interface BudgetsChanged {
  status: 'ok'
  observed_seq: number
}

/** Asks how the budgets of a period stand; `BudgetSummary` is the answer. */
export type BudgetQuestion = Static<typeof BudgetQuestion>
export const BudgetQuestion = Type.Object({ ...Period, month: Type.Optional(Type.Integer(NO_PERIOD)) })
