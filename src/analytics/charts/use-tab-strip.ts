import { nextTick } from 'vue'

const SHORTEST_DRAG = 6
const WHEEL_SPEED = 0.9
const ARROW_STEP = 220

/** A strip of tabs that scrolls sideways: by a finger, a wheel, a mouse that drags it, and its arrows. */
export function useTabStrip() {
  let strip: HTMLElement | null = null
  let grip: { x: number; left: number } | undefined
  let dragged = 0

  /** Brings a tab into the middle, once the strip shows it. */
  async function scrollTabIntoView(id: string, smooth = true) {
    await nextTick()
    const tab = strip?.querySelector<HTMLElement>(`[id="tab-${id}"]`)
    if (!strip || !tab) return
    const left = tab.offsetLeft - (strip.clientWidth - tab.offsetWidth) / 2
    strip.scrollTo({ left, behavior: smooth ? 'smooth' : 'instant' })
  }

  /** Whether the click only ends a drag. */
  function endsDrag() {
    const isDrag = dragged > SHORTEST_DRAG
    dragged = 0
    return isDrag
  }

  return {
    scrollTabIntoView,
    endsDrag,
    actions: {
      bind_dateTabsContainerRef: (element: HTMLElement | null) => void (strip = element),
      scrollDateTabs: (direction: 'left' | 'right') =>
        strip?.scrollBy({ left: direction === 'left' ? -ARROW_STEP : ARROW_STEP, behavior: 'smooth' }),
      handleTabsWheel(event: WheelEvent) {
        if (!strip) return
        event.preventDefault()
        const { deltaX, deltaY } = event
        strip.scrollLeft += WHEEL_SPEED * (Math.abs(deltaY) > Math.abs(deltaX) ? deltaY : deltaX)
      },
      handleTabsMouseDown({ pageX }: MouseEvent) {
        if (strip) grip = { x: pageX, left: strip.scrollLeft }
        dragged = 0
      },
      handleTabsMouseMove(event: MouseEvent) {
        if (!strip || !grip) return
        event.preventDefault()
        const distance = event.pageX - grip.x
        dragged = Math.abs(distance)
        strip.scrollLeft = grip.left - distance
      },
      handleTabsMouseUp: () => void (grip = undefined),
    },
  }
}
