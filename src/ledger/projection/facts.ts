import type { FinancialCheckpoint, FinancialFact, Posting } from '../checkpoint'
import { Failure } from '@/base/failure'
import { inBatches, type SlicedWork } from '@/base/slices'
import { addFact, copyTotals, emptyTotals, removeFact, type Totals } from './totals'

/** The facts of one checkpoint with their totals: made once, never changed. */
export interface ProjectionBase {
  readonly facts: ReadonlyMap<string, FinancialFact>
  readonly totals: Readonly<Totals>
}

/** A base with local changes laid over it. A change costs the same however many facts there are. */
export interface FactOverlay {
  readonly base: ProjectionBase
  /** What differs from the base; null for a fact that is gone. */
  readonly changes: Map<string, FinancialFact | null>
  readonly totals: Totals
  size: number
}

export function* buildProjectionBase(checkpoint: FinancialCheckpoint): SlicedWork<ProjectionBase> {
  const facts = new Map<string, FinancialFact>()
  const totals = emptyTotals()
  yield* inBatches(checkpoint.rows, (fact) => void facts.set(fact.id, fact))
  yield* inBatches(facts.values(), (fact) => addFact(totals, checkedFact(checkpoint, fact)))
  return { facts, totals }
}

export function createFactOverlay(base: ProjectionBase): FactOverlay {
  return { base, changes: new Map(), totals: copyTotals(base.totals), size: base.facts.size }
}

export function changeFact(overlay: FactOverlay, id: string, fact: FinancialFact | null) {
  const { base, changes, totals } = overlay
  const former = changes.has(id) ? changes.get(id) : base.facts.get(id)
  if (former) removeFact(totals, former)
  if (fact) addFact(totals, fact)
  overlay.size += Number(Boolean(fact)) - Number(Boolean(former))
  changes.set(id, fact)
}

/** What the changes add to the postings of the base. A fact that is gone or replaced is taken back on its own day. */
export function changedPostings({ base, changes }: FactOverlay): Posting[] {
  return [...changes].flatMap(([id, fact]) => {
    const former = base.facts.get(id)
    return [...(former ? [takenBack(former)] : []), ...(fact ? [fact] : [])]
  })
}

function takenBack({ trans_date, posting_effects }: Posting): Posting {
  const effects = Object.entries(posting_effects).map(([id, effect]) => [id, -Number(effect)])
  return { trans_date, posting_effects: Object.fromEntries(effects) }
}

export function checkedFact(checkpoint: FinancialCheckpoint, fact: FinancialFact): FinancialFact {
  const { book_id, currency, amount_minor } = fact
  const ours = book_id === checkpoint.book_id && currency === checkpoint.currency
  if (!ours || !Number.isSafeInteger(amount_minor) || amount_minor <= 0)
    throw new Failure('历史财务事实需要核对')
  return fact
}
