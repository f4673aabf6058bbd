import type { SwipeRule } from '@/ui/use-swipe-away'

const EDGE = 80
const FROM_EDGE = 50
const ANYWHERE = 100
const MOST_UP_OR_DOWN = 80
const LONGEST_MS = 650

/** Whether a finger went sideways quickly: from an edge of the window inwards, or far enough anywhere. */
export const swipesAway: SwipeRule = (start, end, width) => {
  const across = end.x - start.x
  if (end.time - start.time >= LONGEST_MS || Math.abs(end.y - start.y) >= MOST_UP_OR_DOWN) return false
  const fromLeft = start.x <= EDGE && across > FROM_EDGE
  const fromRight = start.x >= width - EDGE && across < -FROM_EDGE
  return fromLeft || fromRight || Math.abs(across) > ANYWHERE
}
