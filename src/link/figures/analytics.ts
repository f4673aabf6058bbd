import type { AnalyticsReport } from '@/ledger/analytics-report'
import { formatLocalDate } from '@/ledger/calendar'
import type { AnalyticsQuestion } from '@/protocol/analytics'
import { fetchCachedView } from '../assets/asset-views'
import { withQuery } from '../requests/addresses'
import { readViewCache } from '../copies/view-cache'

type Question = [
  type?: AnalyticsQuestion['type'],
  period?: AnalyticsQuestion['period'],
  targetDate?: string,
  startDate?: string,
  endDate?: string,
]

/** The server's report, or the one that it gave last to the same question. */
export function fetchAnalytics(...question: Question): Promise<AnalyticsReport> {
  const path = pathOf(...question)
  return fetchCachedView(path, path, isReport)
}

export const getCachedAnalytics = (...question: Question) =>
  readViewCache<AnalyticsReport>(pathOf(...question), isReport)

function pathOf(...[type = 'EXPENSE', period = 'month', targetDate, start_date, end_date]: Question) {
  const target_date = targetDate ?? (period === 'custom' ? undefined : formatLocalDate())
  return withQuery<AnalyticsQuestion>('/api/analytics', { type, period, target_date, start_date, end_date })
}

const isReport = (data: any) =>
  Number.isFinite(data?.total_amount) && Array.isArray(data.ranking) && Array.isArray(data.trend)
