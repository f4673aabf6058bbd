interface Touchpoint {
  x: number
  y: number
  time: number
}

const EDGE = 80
const FROM_EDGE = 50
const ANYWHERE = 100
const MOST_UP_OR_DOWN = 80
const LONGEST_MS = 650

/** Whether a finger went sideways quickly: from an edge of the window inwards, or far enough anywhere. */
export function swipesAway(start: Touchpoint, end: Touchpoint, width: number): boolean {
  const across = end.x - start.x
  if (end.time - start.time >= LONGEST_MS || Math.abs(end.y - start.y) >= MOST_UP_OR_DOWN) return false
  const fromLeft = start.x <= EDGE && across > FROM_EDGE
  const fromRight = start.x >= width - EDGE && across < -FROM_EDGE
  return fromLeft || fromRight || Math.abs(across) > ANYWHERE
}

/** Listeners for a page that a swipe closes. */
export function useSwipeAway(close: () => void) {
  let start: Touchpoint | undefined

  function touchstart({ touches, timeStamp }: TouchEvent) {
    start = touches.length === 1 ? pointOf(touches[0]!, timeStamp) : undefined
  }

  function touchend({ changedTouches, timeStamp }: TouchEvent) {
    const from = start
    start = undefined
    if (!from || changedTouches.length !== 1) return
    if (swipesAway(from, pointOf(changedTouches[0]!, timeStamp), window.innerWidth)) close()
  }

  return { touchstart, touchend }
}

const pointOf = ({ clientX, clientY }: Touch, time: number): Touchpoint => ({ x: clientX, y: clientY, time })
