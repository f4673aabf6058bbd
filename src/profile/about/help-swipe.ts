import type { SwipeRule } from '@/ui/use-swipe-away'

/** Whether a quick drag, more sideways than not, asks to leave the page. */
export const leavesPage: SwipeRule = (start, end, width) => {
  const [right, down] = [end.x - start.x, end.y - start.y]
  if (Math.abs(right) <= 1.2 * Math.abs(down) || end.time - start.time >= 700) return false
  return right > 60 || (right < -80 && start.x > 0.75 * (width || 400))
}
