/*
 * Keeps running sums per account and per month as facts come and go. Adding and removing share one
 * path with opposite signs, so a removal must be given the same fact that was added. Accounts and
 * months whose count returns to zero leave the maps.
 */
import type { FinancialFact } from '../checkpoint'
import { monthOf } from '../dates'
import { readExact } from '../exact-amounts'

export interface Totals {
  /** What the records add to the balance of each account. */
  postings: Map<string, bigint>
  /** How many records name each account. */
  references: Map<string, number>
  months: Map<string, MonthSums>
}

/** Never changed, only replaced: copies of the totals share them. */
export interface MonthSums {
  readonly income: bigint
  readonly expense: bigint
  readonly count: number
}

/**
 * One object can serve as the start for every month, since sums are replaced and not written to.
 */
const EMPTY_MONTH: MonthSums = { income: 0n, expense: 0n, count: 0 }

export const emptyTotals = (): Totals => ({ postings: new Map(), references: new Map(), months: new Map() })

/**
 * The maps are new but their values are shared, so changing the copy leaves the source as it was.
 */
export function copyTotals({ postings, references, months }: Readonly<Totals>): Totals {
  return { postings: new Map(postings), references: new Map(references), months: new Map(months) }
}

export function addFact(totals: Totals, fact: FinancialFact) {
  applyFact(totals, fact, 1)
}

export function removeFact(totals: Totals, fact: FinancialFact) {
  applyFact(totals, fact, -1)
}

function applyFact(totals: Totals, fact: FinancialFact, sign: 1 | -1) {
  const { posting_effects, account_id } = fact
  for (const id of Object.keys(posting_effects)) {
    const effect = readExact(posting_effects[id])
    totals.postings.set(id, (totals.postings.get(id) ?? 0n) + (sign > 0 ? effect : -effect))
    // Must follow the posting above: on the last reference it deletes that entry. The other way
    // round, a 0n entry would remain, and withBalances would throw once the account is gone.
    refer(totals, id, sign)
  }
  // An account that is named but gets no posting still counts as referenced, which blocks its
  // deletion. The test keeps it from being counted twice.
  if (account_id && !Object.hasOwn(posting_effects, account_id)) refer(totals, account_id, sign)
  // Initial facts move balances but belong to no month.
  if (!fact.is_initial) applyToMonth(totals.months, fact, sign)
}

function refer({ postings, references }: Totals, accountId: string, sign: 1 | -1) {
  const count = (references.get(accountId) ?? 0) + sign
  if (count) {
    references.set(accountId, count)
  } else {
    references.delete(accountId)
    postings.delete(accountId)
  }
}

function applyToMonth(months: Totals['months'], fact: FinancialFact, sign: 1 | -1) {
  const month = monthOf(fact.trans_date)
  const { income, expense, count } = months.get(month) ?? EMPTY_MONTH
  const amount = BigInt(sign * fact.amount_minor)
  // A transfer changes only the count, so a month disappears by its count and not by its sums.
  if (count + sign === 0) months.delete(month)
  else {
    months.set(month, {
      income: fact.type === 'INCOME' ? income + amount : income,
      expense: fact.type === 'EXPENSE' ? expense + amount : expense,
      count: count + sign,
    })
  }
}
