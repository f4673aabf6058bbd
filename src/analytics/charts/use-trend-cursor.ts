/*
 * Turns the place of a mouse or finger over the chart into the index of the nearest curve point,
 * from which the active point is derived. Moves do nothing until the chart box is bound.
 */
import { computed, ref, type Ref } from 'vue'
import { nearestPoint, type TrendPoint } from './trend-curve'

/** The point of the trend that a mouse or a finger is on. */
export function useTrendCursor(points: Readonly<Ref<TrendPoint[]>>) {
  const hoveredIndex = ref(-1)
  // At -1 nothing is found, so leaving the chart clears the point as well.
  const activePoint = computed(() => points.value[hoveredIndex.value])
  let box: HTMLElement | null = null

  function hoverNearestPoint(clientX: number) {
    if (!box) return
    const { left, width } = box.getBoundingClientRect()
    // The place is handed on as a share of the width: 50 pixels into a box of 200 give 0.25.
    hoveredIndex.value = nearestPoint(points.value, (clientX - left) / width)
  }

  const handlePointerLeave = () => void (hoveredIndex.value = -1)

  return {
    activePoint,
    hoveredIndex,
    actions: {
      bind_chartBoxRef: (element: HTMLElement | null) => void (box = element),
      handlePointerMove: ({ clientX }: MouseEvent) => hoverNearestPoint(clientX),
      handleTouchMove: ({ touches }: TouchEvent) => hoverNearestPoint(touches[0]!.clientX),
      handlePointerLeave,
    },
  }
}
