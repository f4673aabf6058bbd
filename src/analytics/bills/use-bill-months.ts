import { ref, watch } from 'vue'
import { ensureFinancialProjection, getLoadedCheckpoint } from '@/link/figures/financial-projection'
import { getMonthlySummaries, loadMonthlyBillSummaries } from '@/link/records/month-views'
import { captureIdentity } from '@/storage/identity'
import { live } from '@/storage/live'
import { useRequest } from '@/ui/use-request'

/** Income and expense of every month of the book, newest first. */
export function useBillMonthSummaries(isActive = () => true) {
  const isSummed = ref(false)
  const months = live(() => (isSummed.value ? getMonthlySummaries() : []))
  /** The whole book has not been downloaded yet. */
  const cachedOnly = live(() => !getLoadedCheckpoint())
  const { busy: loading, ask } = useRequest()

  /** A whole book is added up in slices. From then on only a month that changes is. */
  async function reload() {
    if (!isActive()) return
    ensureFinancialProjection().catch(() => {})
    await ask(async (current) => {
      await current(loadMonthlyBillSummaries())
      isSummed.value = true
    })
  }

  watch([isActive, live(captureIdentity)], reload, { immediate: true })

  return { months, cachedOnly, loading, reload }
}
