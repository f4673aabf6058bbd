import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { getCurrentBookCurrency } from '@/link/books/books'
import { fetchAnalytics, getCachedAnalytics } from '@/link/figures/analytics'
import { useSyncStatus } from '@/link/sync/sync-status'
import { captureIdentity } from '@/storage/identity'
import { live } from '@/storage/live'
import { moneyText } from '@/ui/money/money-text'
import { currentTheme } from '@/ui/skins/worn-skin'
import { useRequest } from '@/ui/use-request'
import type { ChartPageActions, ChartPageModel, RankedCategory } from './chart-page'
import { readChartType, type ChartType } from './chart-settings'
import { drawSlices } from './donut'
import { areaUnder, placeAverage, placePoints, sampleEntries, smoothPath } from './trend-curve'
import { tooltipPlace, trendDate, trendInsight } from './trend-texts'
import { useChartPeriod } from './use-chart-period'
import { useTrendCursor } from './use-trend-cursor'

/** The chart tab: what its page shows, and what can be done there. */
export function useChart() {
  const asked = new URLSearchParams(location.search)
  const { isOnline } = useSyncStatus()
  const { busy, ask } = useRequest({ afterSync: loadData })

  const type = ref(readChartType())
  const { state, actions: periodActions } = useChartPeriod(loadData)

  /** A period is asked for by its first day: so a week that was seen yesterday is known today. */
  const question = computed((): Parameters<typeof fetchAnalytics> => {
    const { startDate, endDate } = state.currentPeriodDateRange.value
    return state.period.value === 'custom'
      ? [type.value, 'custom', undefined, startDate || undefined, endDate || undefined]
      : [type.value, state.period.value, startDate]
  })

  /** What the server sends is kept on the device, and so arrives here. */
  const data = live(() => getCachedAnalytics(...question.value))

  function loadData() {
    void ask((current) => current(fetchAnalytics(...question.value)))
  }

  const openedCategory = shallowRef<RankedCategory>()
  /** As it stands in the ranking now. One that has left it has nothing any more. */
  const detailCategory = computed(() => {
    const opened = openedCategory.value
    if (!opened || !data.value) return opened
    const ranked = data.value.ranking.find(({ category_id }) => category_id === opened.category_id)
    return ranked ?? { ...opened, total_amount: 0, percentage: 0 }
  })

  watch(
    live(captureIdentity),
    () => {
      openedCategory.value = undefined
      loadData()
    },
    { immediate: true },
  )

  const hoveredSliceIndex = ref<number>()
  const donutSlices = computed(() => drawSlices(data.value?.ranking ?? []))

  const chartPoints = computed(() => placePoints(data.value?.trend ?? []))
  const linePath = computed(() => smoothPath(chartPoints.value))
  const { activePoint, hoveredIndex, actions: cursorActions } = useTrendCursor(chartPoints)

  watch(question, () => {
    hoveredSliceIndex.value = undefined
    hoveredIndex.value = -1
  })
  // A link may point at a place of the curve, or at its highest one.
  watch(
    chartPoints,
    (points) => {
      const wanted = asked.get('hover')
      if (wanted === 'max') hoveredIndex.value = points.findIndex(({ isMax }) => isMax)
      else if (wanted) hoveredIndex.value = Number.parseInt(wanted)
    },
    { immediate: true },
  )

  const m: ChartPageModel = reactive({
    ...state,
    currentTheme,
    currency: live(getCurrentBookCurrency),
    type,
    chartMode: asked.get('mode') === 'trend' ? 'trend' : 'donut',
    data,
    loading: computed(() => !data.value && busy.value && isOnline.value),
    donutSlices,
    hoveredSliceIndex,
    hoveredSlice: computed(() => donutSlices.value[hoveredSliceIndex.value ?? -1]),
    chartPoints,
    linePath,
    areaPath: computed(() => areaUnder(chartPoints.value, linePath.value)),
    avgY: computed(() => data.value && placeAverage(data.value)),
    sampleLabels: computed(() => sampleEntries(data.value?.trend ?? [])),
    activePoint,
    activeDateText: computed(() => (activePoint.value ? trendDate(activePoint.value.raw) : '')),
    activeInsight: computed(() =>
      activePoint.value
        ? trendInsight(activePoint.value, data.value?.avg_amount ?? 0, state.period.value === 'day')
        : '',
    ),
    tooltipStyle: computed(() => activePoint.value && tooltipPlace(activePoint.value)),
  })

  const a: ChartPageActions = {
    ...periodActions,
    ...cursorActions,
    formatMoney: (value) => moneyText(value, m.currency),
    shouldShowStaticPoint: ({ amount }) => ['week', 'year'].includes(m.period) || amount > 0,
    openCategoryDetail: (item) => void (openedCategory.value = item),
    switchType(chosen: ChartType) {
      type.value = chosen
      loadData()
    },
    handlePullRefresh(done) {
      loadData()
      done(isOnline.value ? '本地快照已读取，后台更新' : '离线查看已缓存统计')
    },
  }

  return { m, a, detailCategory, closeCategoryDetail: () => void (openedCategory.value = undefined) }
}
