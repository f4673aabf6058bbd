/*
 * Derives everything drawn from one report: the ring's slices, the curve with its average, and the
 * tooltip's texts and place. The only state of its own is the hovered slice, the hovered point and
 * the chart's element. Handlers change just the point's index, and the tooltip follows through
 * computed values.
 */
import { computed, ref, watch, type Ref } from 'vue'
import type { AnalyticsReport } from '@/ledger/analytics-report'
import { areaUnder, nearestPoint, smoothPath } from '@/ui/charts/curve'
import type { ChartPeriod } from './chart-period'
import { drawSlices } from './donut'
import { BOX, FLOOR, placeAverage, placePoints, sampleEntries, type TrendPoint } from './trend-curve'
import { tooltipPlace, trendDate, trendInsight } from './trend-texts'

/** The ring and the curve of a report, and what a mouse or a finger is on. */
export function useChartDrawing(data: Readonly<Ref<AnalyticsReport | undefined>>, period: () => ChartPeriod) {
  const donutSlices = computed(() => drawSlices(data.value?.ranking ?? []))
  const hoveredSliceIndex = ref<number>()

  const chartPoints = computed(() => placePoints(data.value?.trend ?? []))
  const linePath = computed(() => smoothPath(chartPoints.value))
  const hoveredPoint = ref(-1)
  // An index of -1, NaN or past the end finds no point, which empties the tooltip's texts and
  // style.
  const activePoint = computed(() => chartPoints.value[hoveredPoint.value])
  let box: HTMLElement | null = null

  function hoverNearestPoint(clientX: number) {
    if (!box) return
    // Pixels are scaled to drawing units: 320 px into a box 640 px wide is 320 / 640 * 320 = 160.
    // The box is measured on each move, so scrolling or resizing needs no listener.
    const { left, width } = box.getBoundingClientRect()
    hoveredPoint.value = nearestPoint(chartPoints.value, ((clientX - left) / width) * BOX.width)
  }

  /** A link may point at a place of the curve, or at its highest one. */
  const asked = new URLSearchParams(location.search).get('hover')
  // An index means nothing for another report's points, so both hovers are set anew whenever the
  // points change. The link's wish is applied again each time, because the first run usually has
  // no points yet.
  watch(
    chartPoints,
    (points) => {
      hoveredSliceIndex.value = undefined
      hoveredPoint.value =
        asked === 'max' ? points.findIndex(({ isMax }) => isMax) : Number.parseInt(asked ?? '-1')
    },
    { immediate: true },
  )

  return {
    drawing: {
      donutSlices,
      hoveredSliceIndex,
      hoveredSlice: computed(() => donutSlices.value[hoveredSliceIndex.value ?? -1]),
      chartPoints,
      linePath,
      areaPath: computed(() => areaUnder(chartPoints.value, linePath.value, FLOOR)),
      avgY: computed(() => data.value && placeAverage(data.value)),
      sampleLabels: computed(() => sampleEntries(data.value?.trend ?? [])),
      activePoint,
      activeDateText: computed(() => (activePoint.value ? trendDate(activePoint.value.raw) : '')),
      activeInsight: computed(() =>
        activePoint.value
          ? trendInsight(activePoint.value, data.value?.avg_amount ?? 0, period() === 'day')
          : '',
      ),
      tooltipStyle: computed(() => activePoint.value && tooltipPlace(activePoint.value)),
    },
    actions: {
      // A plain variable is enough, since nothing drawn depends on the element; null makes later
      // moves do nothing.
      bind_chartBoxRef: (element: HTMLElement | null) => void (box = element),
      handlePointerMove: ({ clientX }: MouseEvent) => hoverNearestPoint(clientX),
      handleTouchMove: ({ touches }: TouchEvent) => hoverNearestPoint(touches[0]!.clientX),
      handlePointerLeave: () => void (hoveredPoint.value = -1),
      // Week and year mark their empty entries too; the other periods mark only amounts above
      // zero.
      shouldShowStaticPoint: ({ amount }: TrendPoint) => ['week', 'year'].includes(period()) || amount > 0,
    },
  }
}
