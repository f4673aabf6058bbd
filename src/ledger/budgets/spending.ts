import { validateDate } from '../calendar'
import type { FinancialCheckpoint, FinancialFact, ProjectionIntent } from '../checkpoint'
import { Failure } from '@/base/failure'
import { isDeletedRow } from '../records'
import { inBatches, type SlicedWork } from '@/base/slices'

/** Exact spending by category; the empty id stands for records without one. */
export type Spending = Map<string, bigint>

/** What was spent from one day to another, both included. */
export type SpendingBetween = (first: string, last: string) => Spending

/** The spending of one checkpoint, made once, never changed. */
export interface BudgetBase {
  readonly facts: ReadonlyMap<string, BudgetFact>
  readonly days: ReadonlyMap<string, Spending>
}

type BudgetFact = Omit<FinancialFact, 'posting_effects'>

export function* buildBudgetBase(checkpoint: FinancialCheckpoint): SlicedWork<BudgetBase> {
  const facts = new Map<string, BudgetFact>()
  const days = new Map<string, Spending>()
  yield* inBatches(checkpoint.rows, (fact) => void facts.set(fact.id, fact))
  yield* inBatches(facts.values(), (fact) => {
    checkFact(checkpoint, fact)
    let spending = days.get(fact.trans_date)
    if (!spending) days.set(fact.trans_date, (spending = new Map()))
    spend(spending, fact)
  })
  return { facts, days }
}

/** Tells what was spent, with the local changes counted in. */
export function spendingOf(
  checkpoint: FinancialCheckpoint,
  { facts, days }: BudgetBase,
  intents: ProjectionIntent[],
): SpendingBetween {
  const changes: [fact: BudgetFact, sign: bigint][] = []
  for (const intent of intents) {
    if (intent.kind !== 'transaction') continue
    const former = facts.get(intent.id)
    if (former) changes.push([former, -1n])
    if (!intent.row) continue
    const is_initial = former?.is_initial ?? intent.row.is_initial ?? 0
    const fact = { ...intent.row, is_initial } as BudgetFact
    checkFact(checkpoint, fact)
    changes.push([fact, 1n])
  }
  return (first, last) => {
    const isAsked = (day: string) => first <= day && day <= last
    const spending: Spending = new Map()
    for (const [day, categories] of days) {
      if (isAsked(day)) for (const [category, amount] of categories) add(spending, category, amount)
    }
    for (const [fact, sign] of changes) {
      if (isAsked(fact.trans_date)) spend(spending, fact, sign)
    }
    return spending
  }
}

function spend(spending: Spending, fact: BudgetFact, sign = 1n) {
  if (fact.type !== 'EXPENSE' || fact.is_initial || isDeletedRow(fact)) return
  add(spending, fact.category_id ?? '', sign * BigInt(fact.amount_minor))
}

function add(spending: Spending, category: string, amount: bigint) {
  spending.set(category, (spending.get(category) ?? 0n) + amount)
}

function checkFact(checkpoint: FinancialCheckpoint, fact: BudgetFact) {
  const { book_id, currency, type, is_initial, trans_date, amount_minor } = fact
  const ours = book_id === checkpoint.book_id && currency === checkpoint.currency
  const known =
    ['EXPENSE', 'INCOME', 'TRANSFER'].includes(type) && [0, 1, null].includes(is_initial as number)
  if (!ours || !known) throw new Failure('预算流水范围需要核对')
  validateDate(trans_date)
  checkBudgetAmount(amount_minor)
}

export function checkBudgetAmount(minor: number) {
  if (!Number.isSafeInteger(minor) || minor < 0) throw new Failure('预算事实金额需要核对')
}
