import type { Disposables } from '@/platform/disposables'
import { countOpenDialogs } from '@/ui/dialogs/use-dialog-focus'
import { pointOf, type Touchpoint } from '@/ui/use-swipe-away'

const EDGE = 75
const SHORTEST = 60
const SHORTEST_OVER_DIALOG = 75
const LONGEST_TIME = 650
/** So many times longer than it is high, or else someone scrolls. */
const FLATNESS = 1.5

/** What is dragged sideways itself, and where text is chosen. */
const KEEPS_SWIPES = [
  '[data-no-swipe]',
  ...['overflow-x-auto', 'overflow-x-scroll', 'touch-pan-x', 'no-scrollbar'].map(
    (name) => `[class*=${name}]`,
  ),
  'input, textarea, select, [contenteditable]',
].join()

/** Inwards from an edge of the screen leads back; while a dialog is open, any swipe over it does. */
export function isSwipeBack(from: Touchpoint, to: Touchpoint, width: number, overDialog: boolean): boolean {
  const right = to.x - from.x
  const length = Math.abs(right)
  const isSideways = length > FLATNESS * Math.abs(to.y - from.y)
  if (!isSideways || to.time - from.time > LONGEST_TIME) return false
  const isInwards = right > 0 ? from.x < EDGE : from.x > width - EDGE
  return (isInwards && length > SHORTEST) || (overDialog && length > SHORTEST_OVER_DIALOG)
}

export function followSwipes({ on }: Disposables, goBack: () => void) {
  let start: Touchpoint | undefined

  function onTouchstart({ touches, target, timeStamp }: TouchEvent) {
    const [touch, second] = touches
    start = touch && !second && !keepsSwipes(target) ? pointOf(touch, timeStamp) : undefined
  }

  function onTouchend({ changedTouches, touches, timeStamp }: TouchEvent) {
    const [touch, second] = changedTouches
    const from = start
    start = undefined
    if (!from || !touch || second || touches.length) return
    if (isSwipeBack(from, pointOf(touch, timeStamp), innerWidth, countOpenDialogs() > 0)) goBack()
  }

  on(window, 'touchstart', onTouchstart, { passive: true })
  on(window, 'touchend', onTouchend, { passive: true })
  on(window, 'touchcancel', () => (start = undefined), { passive: true })
}

function keepsSwipes(target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return false
  return Boolean(target.closest(KEEPS_SWIPES)) || isInSidewaysScroller(target)
}

function isInSidewaysScroller(element: Element | null): boolean {
  if (!element || element === document.body) return false
  const isWider = element.scrollWidth > element.clientWidth + 8
  const scrolls = isWider && /auto|scroll/.test(getComputedStyle(element).overflowX)
  return scrolls || isInSidewaysScroller(element.parentElement)
}
