import type { SlicedWork } from '@/base/slices'
import { sumMonths, type Parts, type Question, type RecordSum } from '../../accounting/record-sums'
import type { KnownBook } from '../../books/books'
import type { Database } from '../../database/database'

/** What was earned and what was spent, and in how many records each. */
export interface Flow {
  income: bigint
  expense: bigint
  incomes: number
  expenses: number
}

export type FlowSum<By extends keyof Parts = never> = RecordSum<By | 'type'>

export const NO_FLOW: Flow = { income: 0n, expense: 0n, incomes: 0, expenses: 0 }

export const balanceOf = ({ income, expense }: Flow) => income - expense
export const countOf = ({ incomes, expenses }: Flow) => incomes + expenses

/** Adds up what the charts count, one book after the other: neither transfers nor opening balances. */
export function* sumFlows<By extends keyof Parts = never>(
  database: Database,
  books: KnownBook[],
  { by = [], ...question }: Pick<Question<By>, 'days' | 'atLeast'> & { by?: readonly By[] },
): SlicedWork<FlowSum<By>[]> {
  const flows: FlowSum<By>[] = []
  for (const { id: book } of books) {
    const sums = yield* sumMonths(database, { ...question, book, by: ['type', 'is_initial', ...by] })
    for (const sum of sums) if (sum.type !== 'TRANSFER' && !sum.is_initial) flows.push(sum)
  }
  return flows
}

export function addUp(sums: FlowSum[]): Flow {
  const flow = { ...NO_FLOW }
  for (const { type, amount_minor, count } of sums) {
    if (type === 'INCOME') {
      flow.income += amount_minor
      flow.incomes += count
    } else {
      flow.expense += amount_minor
      flow.expenses += count
    }
  }
  return flow
}

/** The same for each day, or whatever else `partOf` tells them apart by. */
export function addUpEach<Sum extends FlowSum>(sums: Sum[], partOf: (sum: Sum) => string): Map<string, Flow> {
  const parts = new Map<string, Sum[]>()
  for (const sum of sums) {
    const part = partOf(sum)
    const alike = parts.get(part)
    if (alike) alike.push(sum)
    else parts.set(part, [sum])
  }
  return new Map([...parts].map(([part, alike]) => [part, addUp(alike)]))
}
