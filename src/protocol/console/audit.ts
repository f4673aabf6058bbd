/*
 * Describes how operators look through the records of all books, or of one with `book_id`. An
 * answer can be paged by number or by cursor: `next_cursor` of one answer goes into `cursor` of
 * the next question.
 */
import { Type, type Static } from 'typebox'
import type { Guarded } from './guarded'

export type AuditQuestion = Static<typeof AuditQuestion>
export const AuditQuestion = Type.Object({
  page: Type.Optional(Type.Integer()),
  page_size: Type.Optional(Type.Integer()),
  keyword: Type.Optional(Type.String()),
  tx_type: Type.Optional(Type.Enum(['EXPENSE', 'INCOME', 'TRANSFER'], { otherwise: '收支类型无效' })),
  start_date: Type.Optional(Type.String()),
  end_date: Type.Optional(Type.String()),
  book_id: Type.Optional(Type.String()),
  /** All that was found is counted with `page` only. */
  pagination: Type.Optional(Type.Enum(['page', 'cursor'], { otherwise: '分页方式无效' })),
  /** Where to go on, from the last answer. */
  cursor: Type.Optional(Type.String()),
})

/**
 * Only `has_more` is there in both ways of paging, so a reader should go by it and expect the
 * totals to be absent.
 */
export interface AdminTransactionPage {
  is_masked: boolean
  items: AdminTransactionRow[]
  total?: number
  total_is_exact?: boolean
  total_pages?: number
  has_more: boolean
  next_cursor?: string
  page?: number
}

export interface AdminTransactionRow {
  id: string
  trans_date: string
  type: string
  category_name: string
  category_icon: string
  account_name: string
  /**
   * May be a text in place of the figure, so check its type before reckoning with it.
   */
  amount: Guarded
  currency: string
  notes: string
  tags?: string[]
  book_id: string
  book_name: string
}
