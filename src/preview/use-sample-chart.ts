/*
 * Runs the chart page on the sample records, with its filters really working. The chosen period
 * and date give a range, the range and the type select records, and `reportOn` turns these into
 * the report that is drawn. Each step is computed from the one before, so the actions only have to
 * change `state`. What would open another page calls `explain`.
 */
import { computed, reactive, toRefs, type Ref } from 'vue'
import type { ChartPageActions, ChartPageModel } from '@/analytics/charts/chart-page'
import { datePresets, rangeOf, type ChartPeriod, type DateTab } from '@/analytics/charts/chart-period'
import type { ChartType } from '@/analytics/charts/chart-settings'
import { useChartDrawing } from '@/analytics/charts/use-chart-drawing'
import { useTabStrip } from '@/analytics/charts/use-tab-strip'
import type { AnalyticsReport } from '@/ledger/analytics-report'
import { moneyText } from '@/ledger/money-text'
import type { SkinTheme } from '@/ledger/skins/catalogue'
import type { TransactionRow } from '@/ledger/types'
import { SAMPLE_RECORDS, sumOf, TODAY } from './samples'

/**
 * These days are the points of the trend and also the divisor of the average, whatever period is
 * chosen.
 */
const TREND_DAYS = ['2026-11-01', '2026-11-02', TODAY]
const PRESETS = { TODAY: 'day', THIS_MONTH: 'month', THIS_YEAR: 'year' } as const
/**
 * Keeps the presets that `PRESETS` can translate into a period, and the custom one, which
 * `selectChartDatePreset` handles apart. Another id would leave it without a period.
 */
const presets = datePresets.filter(({ id }) => id in PRESETS || id === 'CUSTOM')

export function useSampleChart(currentTheme: Ref<SkinTheme>, explain: () => void) {
  const state = reactive({
    type: 'EXPENSE' as ChartType,
    period: 'month' as ChartPeriod,
    selectedTargetDate: TODAY,
    activeDatePreset: '' as ChartPageModel['activeDatePreset'],
    showDateFilterDrawer: false,
    customStartDate: '2026-11-01',
    customEndDate: TODAY,
    chartMode: 'donut' as ChartPageModel['chartMode'],
  })

  const range = computed(() =>
    rangeOf(state.period, state.selectedTargetDate, {
      start: state.customStartDate,
      end: state.customEndDate,
    }),
  )
  const data = computed(() => {
    const { startDate, endDate } = range.value
    return reportOn(
      SAMPLE_RECORDS.filter(
        ({ type, trans_date }) =>
          type === state.type && trans_date >= startDate && (!endDate || trans_date <= endDate),
      ),
    )
  })
  const { drawing, actions } = useChartDrawing(data, () => state.period)

  const m: ChartPageModel = reactive({
    ...toRefs(state),
    ...drawing,
    currentTheme,
    currency: 'CNY',
    dateTabs: computed(() => tabsOf(state.period)),
    datePresets: presets,
    currentPeriodDateRange: range,
    loading: false,
    data,
    isBookAwaited: false,
  })

  function switchPeriod(period: ChartPeriod) {
    state.period = period
    // A tab chosen earlier, such as October, must not carry over into the new period.
    state.selectedTargetDate = TODAY
  }
  const showMonth = () => switchPeriod('month')
  const { bind_dateTabsContainerRef, scrollDateTabs, handleTabsWheel } = useTabStrip().actions

  const a: ChartPageActions = {
    ...actions,
    bind_dateTabsContainerRef,
    scrollDateTabs,
    handleTabsWheel,
    formatMoney: moneyText,
    handlePullRefresh: (done) => done(),
    // The report follows `state` by itself, so there is nothing to load.
    load() {},
    switchType: (type) => (state.type = type),
    switchPeriod,
    selectDateTab: ({ targetDate }) => (state.selectedTargetDate = targetDate),
    toggleDateFilterDrawer: () => (state.showDateFilterDrawer = !state.showDateFilterDrawer),
    selectChartDatePreset(id) {
      state.activeDatePreset = id
      // The drawer stays open for the two dates to be chosen; `applyCustomDateRange` closes it.
      if (id === 'CUSTOM') return
      switchPeriod(PRESETS[id as keyof typeof PRESETS])
      state.showDateFilterDrawer = false
    },
    applyCustomDateRange() {
      switchPeriod('custom')
      state.showDateFilterDrawer = false
    },
    resetCustomDate: showMonth,
    clearCustomRange: showMonth,
    openCategoryDetail: explain,
    openDress: explain,
    shouldShowStaticPoint: () => true,
  }

  return { m, a }
}

function tabsOf(period: ChartPeriod): DateTab[] {
  if (period === 'year')
    return [
      { id: '2025', label: '2025年', targetDate: '2025-11-03' },
      { id: '2026', label: '2026年', targetDate: TODAY },
    ]
  // Only the November tab changes its name with the period. Month and custom have no entry here
  // and use the month's name.
  const names: Partial<Record<ChartPeriod, string>> = { day: '11月03日', week: '11月02日–08日' }
  return [
    { id: 'oct', label: '2026年10月', targetDate: '2026-10-03' },
    { id: 'nov', label: names[period] ?? '2026年11月', targetDate: TODAY },
  ]
}

/**
 * For the three expenses the total is 144 and the average 48. The ranking runs 90, 38, 16 with
 * 62.5, 26.4 and 11.1 percent, rounded to one decimal, and the trend reads 0, 16, 128. Without
 * records the ranking is empty, so nothing is divided by a total of 0, and the other amounts are
 * 0.
 */
function reportOn(records: TransactionRow[]): AnalyticsReport {
  const total_amount = sumOf(records)
  return {
    total_amount,
    avg_amount: total_amount / TREND_DAYS.length,
    // Each of the samples has a category of its own.
    ranking: records
      .map(({ id, category_name, category_icon, amount }) => ({
        category_id: id,
        category_name: category_name!,
        icon_key: category_icon!,
        total_amount: Number(amount),
        percentage: Math.round((Number(amount) / total_amount) * 1000) / 10,
      }))
      .sort((a, b) => b.total_amount - a.total_amount),
    trend: TREND_DAYS.map((full_date) => ({
      full_date,
      date_label: full_date.slice(5),
      amount: sumOf(records.filter(({ trans_date }) => trans_date === full_date)),
    })),
  }
}
