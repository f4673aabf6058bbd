import { groupEntriesByDay } from '@/ledger/day-groups'
import type { DayGroup } from '@/ledger/types'
import type { SearchPage } from './search'

type Totals = Pick<
  SearchPage,
  'total_count' | 'expense_count' | 'total_expense' | 'income_count' | 'total_income'
>

/** The pages seen so far as one list. */
export interface FoundRecords extends Totals {
  days: DayGroup[]
  /** How many pages these are. */
  pages: number
  has_more: boolean
  currency: string
  next_cursor?: string
  revision?: string
}

export const NOTHING_FOUND: FoundRecords = {
  days: [],
  pages: 0,
  has_more: false,
  currency: 'CNY',
  total_count: 0,
  expense_count: 0,
  total_expense: '0',
  income_count: 0,
  total_income: '0',
}

/** A day that goes on stays one day, and a record that comes again is listed once. */
export function withPage(found: FoundRecords, page: SearchPage): FoundRecords {
  const items = [...found.days, ...(page.days ?? [])].flatMap((day) => day.items)
  const { total_count, expense_count, total_expense, income_count, total_income } = page
  return {
    days: groupEntriesByDay(new Map(items.map((item) => [item.id, item])).values()),
    pages: found.pages + 1,
    has_more: Boolean(page.has_more),
    currency: page.currency || 'CNY',
    next_cursor: page.next_cursor ?? undefined,
    revision: page.revision,
    total_count,
    expense_count,
    total_expense,
    income_count,
    total_income,
  }
}
