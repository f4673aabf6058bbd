import { Type, type Static } from 'typebox'
import type { SearchStats } from '@/ledger/records'
import type { LocalSearchDay } from '@/ledger/search/search-result'
import type { DayGroup, TransactionRow } from '@/ledger/types'
import { Id, Month } from './fields'

export type MonthQuestion = Static<typeof MonthQuestion>
export const MonthQuestion = Type.Object({ year_month: Month })

export interface MonthAnswer {
  year_month: string
  days: DayGroup[]
}

export type SearchQuestion = Static<typeof SearchQuestion>
export const SearchQuestion = Type.Object({
  keyword: Type.Optional(Type.String()),
  type: Type.Optional(Type.Enum(['ALL', 'EXPENSE', 'INCOME', 'TRANSFER'], { otherwise: '收支类型无效' })),
  category_id: Type.Optional(Type.String()),
  account_id: Type.Optional(Type.String()),
  start_date: Type.Optional(Type.String()),
  end_date: Type.Optional(Type.String()),
  tag: Type.Optional(Type.String()),
  page_size: Type.Optional(Type.Integer()),
  /** Older servers count pages without it. */
  cursor_mode: Type.Optional(Type.String()),
  /** Where to go on, from the last answer. */
  cursor: Type.Optional(Type.String()),
})

/** One page of what was found, with the totals of all that was found. */
export interface SearchAnswer extends Omit<SearchStats, 'total_expense' | 'total_income'> {
  days: LocalSearchDay[]
  /** For the eye; the exact sums are the decimal ones. */
  total_expense: number
  total_income: number
  total_expense_decimal: string
  total_income_decimal: string
  currency: string
  has_more: boolean
  next_cursor: string | null
}

/** The recycle bin: what was deleted in the last 30 days, the latest first. A transfer is one row with both accounts. */
export interface DeletedRecords {
  data: TransactionRow[]
}

const Day = Type.String({ pattern: '^\\d{4}-\\d{2}-\\d{2}$', otherwise: '日期无效' })

/** The days that a statement covers. */
export type ExportQuestion = Static<typeof ExportQuestion>
export const ExportQuestion = Type.Object({ start_date: Day, end_date: Day })

/** From a day on, or always, the records of one category belong to another. */
export type CategoryMigration = Static<typeof CategoryMigration>
export const CategoryMigration = Type.Object({
  source_category_id: Id,
  target_category_id: Id,
  start_date: Type.Optional(Day),
})

/** The same for accounts. */
export type AccountMigration = Static<typeof AccountMigration>
export const AccountMigration = Type.Object({
  source_account_id: Id,
  target_account_id: Id,
  start_date: Type.Optional(Day),
})

export type Migration = Static<typeof Migration>
export const Migration = Type.Union([CategoryMigration, AccountMigration])

/** What became of a request, in words. */
export interface Outcome {
  message: string
}
