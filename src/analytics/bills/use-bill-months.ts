import { ensureFinancialProjection, getLoadedCheckpoint } from '@/link/figures/financial-projection'
import { getMonthlySummaries, loadMonthlyBillSummaries } from '@/link/records/month-views'
import { live } from '@/storage/live'
import { useAnswer } from '@/ui/use-answer'

/** Income and expense of every month of the book, newest first. */
export function useBillMonthSummaries() {
  /** A whole book is added up in slices. From then on only a month that changes is. */
  const { answer: isSummed, busy: loading } = useAnswer(async () => {
    ensureFinancialProjection().catch(() => {})
    await loadMonthlyBillSummaries()
    return true
  })
  const months = live(() => (isSummed.value ? getMonthlySummaries() : []))
  /** The whole book has not been downloaded yet. */
  const cachedOnly = live(() => !getLoadedCheckpoint())

  return { months, cachedOnly, loading }
}
