import { countSearchStats, type SearchStats } from '../records'
import type { SlicedWork } from '@/base/slices'
import type { TransactionRow } from '../types'
import type { SearchDay, SearchEntry } from './search-index'
import type { SearchQuery } from './search-query'

export interface Matches {
  days: SearchDay[]
  /** The records of these days, in the same order. */
  rows: TransactionRow[]
  stats: SearchStats
}

export function* findMatches(days: SearchDay[], query: SearchQuery, currency: string): SlicedWork<Matches> {
  const { start_date, end_date } = query
  const isWanted = matcher(query)
  const found: SearchDay[] = []
  const rows: TransactionRow[] = []
  const counter = countSearchStats(currency)
  for (const { date, entries } of days) {
    if ((end_date && date > end_date) || date < start_date) continue
    const matches = entries.filter(isWanted)
    if (matches.length) found.push({ date, entries: matches })
    for (const { row } of matches) {
      rows.push(row)
      counter.add(row)
    }
    yield
  }
  return { days: found, rows, stats: counter.stats() }
}

/** Whether all matches of a query are among those of an earlier one, as when another letter was typed. */
export function isNarrower(query: SearchQuery, earlier: SearchQuery): boolean {
  const { keyword, ...conditions } = earlier
  return (
    query.keyword.includes(keyword) &&
    Object.entries(conditions).every(([name, value]) => !value || value === query[name as keyof SearchQuery])
  )
}

/** Whether a record is among those that a query asks for; its days are left to the caller. */
export function matcher({ keyword, type, category_id, uncategorized, account_id, tag }: SearchQuery) {
  return ({ row, tags, text }: SearchEntry) =>
    text.includes(keyword) &&
    (!type || row.type === type) &&
    (!category_id || row.category_id === category_id) &&
    (!uncategorized || !row.category_id) &&
    (!account_id || row.account_id === account_id) &&
    (!tag || tags.includes(tag))
}
