import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { moneyText } from '@/ledger/money-text'
import { getCurrentBookCurrency } from '@/link/books/books'
import { fetchAnalytics, getAnalyticsTime, getCachedAnalytics } from '@/link/figures/analytics'
import { useFirstDownload } from '@/link/sync/first-download'
import { useSyncStatus } from '@/link/sync/sync-status'
import { show } from '@/shell/navigation'
import { captureIdentity } from '@/storage/identity'
import { live } from '@/storage/live'
import { currentTheme } from '@/ui/skins/worn-skin'
import { fullTime } from '@/ui/time-ago'
import { useAnswer } from '@/ui/use-answer'
import type { ChartPageActions, ChartPageModel, RankedCategory } from './chart-page'
import { readChartType, type ChartType } from './chart-settings'
import { useChartDrawing } from './use-chart-drawing'
import { useChartPeriod } from './use-chart-period'

/** The chart tab: what its page shows, and what can be done there. */
export function useChart() {
  const asked = new URLSearchParams(location.search)
  const { isOnline } = useSyncStatus()

  const type = ref(readChartType())
  const { state, actions: periodActions } = useChartPeriod()

  /** A period is asked for by its first day: so a week that was seen yesterday is known today. */
  const question = computed((): Parameters<typeof fetchAnalytics> => {
    const { startDate, endDate } = state.currentPeriodDateRange.value
    return state.period.value === 'custom'
      ? [type.value, 'custom', undefined, startDate || undefined, endDate || undefined]
      : [type.value, state.period.value, startDate]
  })

  /** What the server sends is kept on the device, and so arrives here. */
  const data = live(() => getCachedAnalytics(...question.value))

  let askedAt = 0
  const { busy, again } = useAnswer(() => {
    askedAt = Date.now()
    return fetchAnalytics(...question.value)
  })
  /** Meanwhile the home page may know of more. */
  const asOf = computed(() => {
    if (busy.value || !data.value) return ''
    const time = getAnalyticsTime(...question.value)
    return time < askedAt ? fullTime(new Date(time).toISOString()) : ''
  })

  const openedCategory = shallowRef<RankedCategory>()
  /** As it stands in the ranking now. One that has left it has nothing any more. */
  const detailCategory = computed(() => {
    const opened = openedCategory.value
    if (!opened || !data.value) return opened
    const ranked = data.value.ranking.find(({ category_id }) => category_id === opened.category_id)
    return ranked ?? { ...opened, total_amount: 0, percentage: 0 }
  })

  watch(live(captureIdentity), closeCategoryDetail)

  function closeCategoryDetail() {
    openedCategory.value = undefined
  }

  const { drawing, actions: drawingActions } = useChartDrawing(data, () => state.period.value)

  const m: ChartPageModel = reactive({
    ...state,
    currentTheme,
    currency: live(getCurrentBookCurrency),
    type,
    chartMode: asked.get('mode') === 'trend' ? 'trend' : 'donut',
    data,
    asOf,
    isBookAwaited: useFirstDownload().isAwaited,
    loading: computed(() => !data.value && busy.value && isOnline.value),
    ...drawing,
  })

  const a: ChartPageActions = {
    ...periodActions,
    ...drawingActions,
    formatMoney: (value) => moneyText(value, m.currency),
    openCategoryDetail: (item) => void (openedCategory.value = item),
    switchType: (chosen: ChartType) => void (type.value = chosen),
    openDress: () => show('skins'),
    load: again,
    handlePullRefresh(done) {
      void again()
      done(isOnline.value ? '本地快照已读取，后台更新' : '离线查看已缓存统计')
    },
  }

  return { m, a, detailCategory, closeCategoryDetail }
}
