/*
 * Turns the filters of a caller into a complete query, or refuses them. Missing conditions become
 * empty texts or false, which the search passes over, and filters that mean the same become equal
 * queries, so that earlier matches can be reused. The page is read apart, since it changes nothing
 * about what matches.
 */
import { validateDate } from '../calendar'
import { Failure } from '@/base/failure'
import { normalizeTag } from '../tags'
import type { EntryType } from '../types'

export interface LocalSearchFilters {
  keyword?: string
  type?: 'ALL' | EntryType
  category_id?: string
  /** Only records without a category. */
  uncategorized?: boolean
  account_id?: string
  /** The first and the last day. */
  start_date?: string
  end_date?: string
  tag?: string
  /** Counts from 1. */
  page?: number
  page_size?: number
}

/** What records are looked for; empty texts ask for nothing. */
export interface SearchQuery {
  keyword: string
  type: string
  category_id: string
  uncategorized: boolean
  account_id: string
  start_date: string
  end_date: string
  tag: string
}

const TYPES = ['ALL', 'EXPENSE', 'INCOME', 'TRANSFER']

export function readSearchQuery(filters: LocalSearchFilters): SearchQuery {
  const { keyword, type = 'ALL', category_id = '', account_id = '', tag } = filters
  const [start_date, end_date] = [filters.start_date, filters.end_date].map((day) => day && validateDate(day))
  // The same day twice is allowed and means that one day.
  if (start_date && end_date && start_date > end_date) throw new Failure('开始日期不能晚于结束日期')
  if (!TYPES.includes(type)) throw new Failure('收支类型无效')
  return {
    keyword: keyword?.trim().toLowerCase() ?? '',
    type: type === 'ALL' ? '' : type,
    category_id,
    uncategorized: Boolean(filters.uncategorized),
    account_id,
    start_date: start_date || '',
    end_date: end_date || '',
    tag: tag ? normalizeTag(tag) : '',
  }
}

/**
 * Odd values are brought into range, not refused: page 2.9 is read as 2, and NaN, which a missing
 * value gives, falls back to the default.
 */
export function readPage({ page, page_size }: LocalSearchFilters) {
  return {
    page: Math.max(1, wholePart(page) || 1),
    page_size: Math.min(100, Math.max(1, wholePart(page_size) || 20)),
  }
}

const wholePart = (value?: number) => Math.trunc(Number(value))
