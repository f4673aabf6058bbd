import { searchStats, type SearchStats } from '../records'
import type { TransactionRow } from '../types'

export interface LocalSearchResult extends SearchStats {
  page: number
  page_size: number
  has_more: boolean
  source: 'local'
  /** How many records were searched. */
  coverage_count: number
  /** Pages belong together while this stays the same. */
  revision: string
  currency: string
  days: LocalSearchDay[]
}

export interface LocalSearchDay extends SearchStats {
  date_str: string
  display_date: string
  items: TransactionRow[]
}

/** The days of one page, in the order of its rows. The rows are copies, which the caller may change. */
export function searchDays(rows: TransactionRow[], currency: string): LocalSearchDay[] {
  const days = new Map<string, TransactionRow[]>()
  for (const row of rows) {
    const items = days.get(row.trans_date) ?? []
    days.set(row.trans_date, [...items, structuredClone(row)])
  }
  return [...days].map(([date, items]) => ({
    date_str: date,
    display_date: date,
    ...searchStats(items, currency),
    items,
  }))
}
