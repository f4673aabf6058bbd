import type { AnalyticsReport } from '@/ledger/analytics-report'
import type { PullDone } from '@/ui/list/use-pull'
import type { SkinTheme } from '@/ledger/skins/catalogue'
import type { ChartPeriod, DatePresetId, DateTab, PeriodDateRange } from './chart-period'
import type { ChartType } from './chart-settings'
import type { DonutSlice } from './donut'
import type { TrendEntry, TrendPoint } from './trend-curve'

export type RankedCategory = AnalyticsReport['ranking'][number]

/**
 * Everything that the chart page shows. The page itself changes `chartMode`, `hoveredSliceIndex`,
 * `showDateFilterDrawer` and the two days of a range that is being typed.
 */
export interface ChartPageModel {
  currentTheme: SkinTheme
  /** The code of the book's currency. */
  currency: string
  type: ChartType

  period: ChartPeriod
  selectedTargetDate: string
  dateTabs: DateTab[]
  datePresets: { id: DatePresetId; label: string }[]
  activeDatePreset: DatePresetId | ''
  showDateFilterDrawer: boolean
  customStartDate: string
  customEndDate: string
  currentPeriodDateRange: PeriodDateRange

  loading: boolean
  data?: AnalyticsReport
  /** The book is still on its way to this device. */
  isBookAwaited: boolean
  /** When the server gave these figures, if it could not be asked for newer ones. */
  asOf?: string
  chartMode: 'donut' | 'trend'

  donutSlices: DonutSlice[]
  hoveredSliceIndex?: number
  hoveredSlice?: DonutSlice

  chartPoints: TrendPoint[]
  linePath: string
  areaPath: string
  avgY?: number
  /** The entries that are named under the curve. */
  sampleLabels: TrendEntry[]
  activePoint?: TrendPoint
  activeDateText: string
  activeInsight: string
  tooltipStyle?: { left: string; top: string; transform: string }
}

export interface ChartPageActions {
  /** The amount with the digits of the book's currency, without its sign. */
  formatMoney(value?: number): string
  handlePullRefresh(done: PullDone): void
  load(): void
  switchType(type: ChartType): void
  openCategoryDetail(item: RankedCategory): void
  openDress(): void

  switchPeriod(period: ChartPeriod): void
  selectDateTab(tab: DateTab): void
  toggleDateFilterDrawer?(): void
  selectChartDatePreset(id: DatePresetId): void
  applyCustomDateRange?(): void
  resetCustomDate?(): void
  clearCustomRange?(): void

  bind_dateTabsContainerRef(element: HTMLElement | null): void
  scrollDateTabs(direction: 'left' | 'right'): void
  handleTabsWheel?(event: WheelEvent): void
  handleTabsMouseDown?(event: MouseEvent): void
  handleTabsMouseMove?(event: MouseEvent): void
  handleTabsMouseUp?(event: MouseEvent): void

  bind_chartBoxRef(element: HTMLElement | null): void
  handlePointerMove?(event: MouseEvent): void
  handleTouchMove?(event: TouchEvent): void
  handlePointerLeave?(event: Event): void
  /** Whether a point of the trend is marked without being touched. */
  shouldShowStaticPoint(point: TrendPoint): boolean
}
