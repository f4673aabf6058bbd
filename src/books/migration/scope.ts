import { formatLocalDate } from '@/ledger/calendar'
import { DAY_MS } from '@/ledger/dates'

export const SCOPES = { ALL: '全部历史', YEAR: '近 1 年', MONTH: '近 30 天' }

export type Scope = keyof typeof SCOPES

/** The first day from which records move; none for all of them. */
export function firstDayOf(scope: Scope, now = new Date()): string | undefined {
  if (scope === 'ALL') return undefined
  if (scope === 'MONTH') return formatLocalDate(now.getTime() - 30 * DAY_MS)
  return formatLocalDate(new Date(now.getFullYear() - 1, now.getMonth(), now.getDate()))
}
