import { computed } from 'vue'
import { getCurrentBookCurrency } from '@/link/books/books'
import { fetchProfileStats } from '@/link/figures/profile-stats'
import { buildMonthBill, loadMonthBill } from '@/link/records/month-views'
import { live } from '@/storage/live'
import { isRepositoryHydrated } from '@/storage/session'
import { useAnswer } from '@/ui/use-answer'
import { useBillMonthSummaries } from '../use-bill-months'
import { reckonReport } from './report-figures'
import { createReportFormat } from './report-format'
import type { ReportPeriod } from './report-period'

/** The report of a month or a year, from what this device holds. What the server adds to that follows by itself. */
export function useReport(period: ReportPeriod) {
  const { months, cachedOnly } = useBillMonthSummaries()
  const { current, previous } = period
  const figures = live(() =>
    reckonReport(period, buildMonthBill(current), buildMonthBill(previous), months.value),
  )
  /** The records of this device are still being read. */
  const waiting = live(() => !isRepositoryHydrated())
  const currency = live(getCurrentBookCurrency)
  const { answer: stats } = useAnswer(() => {
    void Promise.allSettled([current, previous].map(loadMonthBill))
    return fetchProfileStats()
  })

  return { figures, format: computed(() => createReportFormat(currency.value)), cachedOnly, stats, waiting }
}
