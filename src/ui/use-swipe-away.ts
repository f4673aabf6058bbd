/** Where a finger was, and when. */
export interface Touchpoint {
  x: number
  y: number
  /** In milliseconds. */
  time: number
}

/** Says whether a finger that went from one point to the other means to leave a page of that width. */
export type SwipeRule = (start: Touchpoint, end: Touchpoint, width: number) => boolean

/** Listeners for a page that a swipe closes. */
export function useSwipeAway(isMeant: SwipeRule, close: () => void) {
  let start: Touchpoint | undefined

  function touchstart({ touches, timeStamp }: TouchEvent) {
    start = touches.length === 1 ? pointOf(touches[0]!, timeStamp) : undefined
  }

  function touchend({ changedTouches, timeStamp }: TouchEvent) {
    const from = start
    start = undefined
    if (!from || changedTouches.length !== 1) return
    if (isMeant(from, pointOf(changedTouches[0]!, timeStamp), window.innerWidth)) close()
  }

  return { touchstart, touchend }
}

/** By the time when the finger moved: a busy page hears of it later. */
export const pointOf = ({ clientX: x, clientY: y }: Touch, time: number): Touchpoint => ({ x, y, time })
