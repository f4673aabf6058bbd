import { onBeforeUnmount, type ComponentPublicInstance } from 'vue'
import type { LedgerHomeActions } from './ledger-home'

type ListBindings = Pick<
  LedgerHomeActions,
  'handleMainScroll' | 'handleTouchStart' | 'handleTouchEnd' | 'bindPull' | 'bindMain' | 'bindBottom'
>

type PullContainer = ComponentPublicInstance & { contentRef?: HTMLElement | null }

const HANDS_OFF_AFTER = 3500
const NEAR_END = 250
const AT_END = 60
const SWIPE = 30

/** Notices when someone's hands are on the list, and when they reach for what lies below its end. */
export function useListTouch(reachBelow: () => void) {
  let interacting = false
  let handsOff: ReturnType<typeof setTimeout> | undefined
  let touched = { x: 0, y: 0 }
  let pull: PullContainer | null = null
  let main: Element | null = null
  let bottom: Element | null = null

  const seesBottom =
    typeof IntersectionObserver === 'undefined'
      ? undefined
      : new IntersectionObserver(
          (entries) => {
            if (interacting && entries.some(({ isIntersecting }) => isIntersecting)) reachBelow()
          },
          { rootMargin: '120px', threshold: 0.1 },
        )

  function markInteraction() {
    interacting = true
    clearTimeout(handsOff)
    handsOff = setTimeout(() => (interacting = false), HANDS_OFF_AFTER)
  }

  const bindings: Required<ListBindings> = {
    handleMainScroll({ target }) {
      markInteraction()
      if (target instanceof Element && restBelow(target) < NEAR_END) reachBelow()
    },

    handleTouchStart({ touches }) {
      const [touch, second] = touches
      if (touch && !second) touched = { x: touch.clientX, y: touch.clientY }
    },

    handleTouchEnd({ changedTouches }) {
      markInteraction()
      const [touch, second] = changedTouches
      if (!touch || second) return
      const up = touched.y - touch.clientY
      const sideways = Math.abs(touched.x - touch.clientX)
      if (up <= SWIPE || up <= 1.2 * sideways) return
      const scroller = pull?.contentRef ?? main
      if (!scroller || restBelow(scroller) <= AT_END) reachBelow()
    },

    bindPull: (part) => (pull = part as PullContainer | null),
    bindMain: (part) => (main = part as Element | null),
    bindBottom(part) {
      if (part === bottom) return
      if (bottom) seesBottom?.unobserve(bottom)
      bottom = part as Element | null
      if (bottom) seesBottom?.observe(bottom)
    },
  }

  onBeforeUnmount(() => {
    seesBottom?.disconnect()
    clearTimeout(handsOff)
  })

  return { isInteracting: () => interacting, bindings }
}

const restBelow = ({ scrollHeight, scrollTop, clientHeight }: Element) =>
  scrollHeight - scrollTop - clientHeight
