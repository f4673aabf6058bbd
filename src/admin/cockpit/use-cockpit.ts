import { computed, ref, watch } from 'vue'
import { ask } from '@/link/requests/ask'
import type { CockpitQuestion, CockpitReport } from '@/protocol/console/cockpit'
import { useBookChoice } from '../books/use-book-choice'
import { kept } from '../kept'
import { useGuarded } from '../privacy/use-guarded'

export type TimeRange = CockpitQuestion['time_range']

const useChoice = kept(() => {
  const cockpitTimeRange = ref<TimeRange>('month')
  /** Nothing as long as the server decides. */
  const cockpitCurrency = ref<string>()
  const { selectedBookId } = useBookChoice()
  // Each book has its own. The choice is forgotten before the report of the other book is asked for.
  watch(selectedBookId, () => (cockpitCurrency.value = undefined), { flush: 'sync' })
  return { cockpitTimeRange, cockpitCurrency }
})

/** Where the money went, in the period and the currency that the operator has chosen. */
export function useCockpit() {
  const { askedBook } = useBookChoice()
  const { cockpitTimeRange, cockpitCurrency } = useChoice()

  const { answer, busy, failure, again } = useGuarded((signal) => {
    const query = {
      time_range: cockpitTimeRange.value,
      currency: cockpitCurrency.value,
      book_id: askedBook.value,
    }
    return ask('GET /api/admin/cockpit', { query }, '获取中控大屏数据失败', { signal })
  })
  const cockpitData = computed(() => answer.value?.data)
  /** All that is sent only in clear. */
  const details = computed(() =>
    cockpitData.value?.metrics.is_masked === false
      ? (cockpitData.value as Required<CockpitReport>)
      : undefined,
  )

  // While the next report is on its way, the controls stay as they are.
  const told = ref({ currency: 'CNY', currencies: ['CNY'] })
  watch(cockpitData, (report) => {
    if (report) told.value = { currency: report.report_currency, currencies: report.available_currencies }
  })

  return {
    cockpitTimeRange,
    cockpitCurrencies: computed(() => told.value.currencies),
    currency: computed({
      get: () => cockpitCurrency.value ?? told.value.currency,
      set: (chosen) => (cockpitCurrency.value = chosen),
    }),
    cockpitData,
    details,
    cockpitLoading: busy,
    failure,
    loadCockpit: again,
  }
}
