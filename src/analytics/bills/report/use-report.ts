import { computed, shallowRef, watch } from 'vue'
import { getCurrentBookCurrency } from '@/link/books/books'
import { fetchProfileStats, type DatedStats } from '@/link/figures/profile-stats'
import { buildMonthBill, loadMonthBill } from '@/link/records/month-views'
import { captureIdentity } from '@/storage/identity'
import { live } from '@/storage/live'
import { isRepositoryHydrated } from '@/storage/session'
import { useRequest } from '@/ui/use-request'
import { useBillMonthSummaries } from '../use-bill-months'
import { reckonReport } from './report-figures'
import { createReportFormat } from './report-format'
import type { ReportPeriod } from './report-period'

/** The report of a month or a year, from what this device holds. What the server adds to that follows by itself. */
export function useReport(period: () => ReportPeriod) {
  const { months, cachedOnly } = useBillMonthSummaries()
  const figures = live(() => {
    const { current, previous } = period()
    return reckonReport(period(), buildMonthBill(current), buildMonthBill(previous), months.value)
  })
  /** The records of this device are still being read. */
  const waiting = live(() => !isRepositoryHydrated())
  const currency = live(getCurrentBookCurrency)
  const stats = shallowRef<DatedStats>()

  const { ask } = useRequest({ afterSync: loadReportData })

  function loadReportData() {
    return ask(async (current) => {
      void Promise.allSettled([period().current, period().previous].map(loadMonthBill))
      stats.value = await current(fetchProfileStats())
    })
  }

  watch([() => period().current, live(captureIdentity)], loadReportData, { immediate: true })

  return { figures, format: computed(() => createReportFormat(currency.value)), cachedOnly, stats, waiting }
}
