import { computed, ref, type Ref } from 'vue'
import { chinaDateParts, formatLocalMonth } from '@/ledger/calendar'
import { currencyExponent } from '@/ledger/money'
import type { AssetChart } from '@/ledger/assets/asset-chart'
import { drawShares } from '@/ledger/assets/asset-chart'
import { drawTrend, readHistory } from '@/ledger/assets/asset-history'
import { accountsOf, type AssetSide } from '@/ledger/assets/asset-totals'
import type { AssetFigures } from './use-asset-figures'

const YEARS_BACK = 3

/**
 * The charts, drawn from the same figures as the accounts. As long as the device can't work these out, the server's
 * last chart stands in: it knows the assets of this year only.
 */
export function useAssetChart(figures: Readonly<Ref<AssetFigures>>, withReceivables: Readonly<Ref<boolean>>) {
  const thisYear = chinaDateParts().year
  const chartFilter = ref<AssetSide>('asset')
  const currentYear = ref(thisYear)

  const checkpoint = computed(() =>
    figures.value.summary?.local_projection ? figures.value.checkpoint : null,
  )
  // A large book is read once. What has changed since is laid over it.
  const former = computed(() => readHistory(checkpoint.value?.rows ?? []))
  const history = computed(() =>
    readHistory(figures.value.summary?.local_projection?.changed_postings ?? [], former.value),
  )
  const availableYears = computed(() =>
    checkpoint.value
      ? Array.from({ length: YEARS_BACK + 1 }, (_, index) => thisYear - YEARS_BACK + index)
      : [],
  )

  const assetChart = computed<AssetChart | undefined>(() => {
    if (!checkpoint.value) return figures.value.serverChart
    const accounts = accountsOf(figures.value.summary)
    const counting = { side: chartFilter.value, withReceivables: withReceivables.value }
    const time = {
      year: currentYear.value,
      thisMonth: formatLocalMonth(),
      minorUnits: 10 ** currencyExponent(checkpoint.value.currency),
    }
    return { ...drawShares(accounts, counting), trend: drawTrend(accounts, history.value, counting, time) }
  })

  return { assetChart, chartFilter, currentYear, availableYears }
}
