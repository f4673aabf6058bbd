/*
 * Asks the server for an analytics report and reads back the copy kept for the same question.
 * Fetching, reading and dating a copy all pass through the same two steps, which fill in the
 * defaults and turn the query into a name, so equal questions meet the same copy.
 */
import type { AnalyticsReport } from '@/ledger/analytics-report'
import { formatLocalDate } from '@/ledger/calendar'
import type { AnalyticsQuestion } from '@/protocol/analytics'
import { fetchCachedView } from '../assets/asset-views'
import { withQuery } from '../requests/addresses'
import { ask } from '../requests/ask'
import { readViewCache, viewCacheTime } from '../copies/view-cache'

type Question = [
  type?: AnalyticsQuestion['type'],
  period?: AnalyticsQuestion['period'],
  targetDate?: string,
  startDate?: string,
  endDate?: string,
]

/** The server's report, or the one that it gave last to the same question. */
export function fetchAnalytics(...question: Question): Promise<AnalyticsReport> {
  const query = queryOf(...question)
  return fetchCachedView(viewOf(query), isReport, (book_id) =>
    ask('GET /api/analytics', { book_id, query }, '资产数据暂时不可用', { patience: 8_000 }),
  )
}

export const getCachedAnalytics = (...question: Question) =>
  readViewCache<AnalyticsReport>(viewOf(queryOf(...question)), isReport)

/** When the server gave that report, in milliseconds. */
export const getAnalyticsTime = (...question: Question) => viewCacheTime(viewOf(queryOf(...question)))

const viewOf = (query: AnalyticsQuestion) => withQuery('/api/analytics', query)

function queryOf(
  ...[type = 'EXPENSE', period = 'month', targetDate, start_date, end_date]: Question
): AnalyticsQuestion {
  // A custom period without a target date stays without one; other periods take today's, so their
  // default copy is no longer found after midnight.
  const target_date = targetDate ?? (period === 'custom' ? undefined : formatLocalDate())
  return { type, period, target_date, start_date, end_date }
}

/**
 * For null data the first check already fails, so the later ones never read from null.
 */
const isReport = (data: any) =>
  Number.isFinite(data?.total_amount) && Array.isArray(data.ranking) && Array.isArray(data.trend)
