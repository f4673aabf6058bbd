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
  reason: Type.Optional(Type.String()),
})

/** A whole proposal: the budget of everything, and those of some categories. */
export type AiBudgetApplyRequest = Static<typeof AiBudgetApplyRequest>
export const AiBudgetApplyRequest = Type.Object({
  ...Period,
  overall_amount: Amount,
  categories: Type.Optional(Type.Array(Type.Object({ category_id: Type.String(), amount: Amount }))),
})

/** Answers every change of budgets. Figures are true to it when they have reached its sequence. */
export interface BudgetsChanged {
  status: 'ok'
  observed_seq: number
}

/** Asks how the budgets of a period stand; `BudgetSummary` is the answer. */
export type BudgetQuestion = Static<typeof BudgetQuestion>
export const BudgetQuestion = Type.Object({ ...Period, month: Type.Optional(Type.Integer(NO_PERIOD)) })
