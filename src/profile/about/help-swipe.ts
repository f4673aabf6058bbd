export interface Touched {
  x: number
  y: number
  /** In milliseconds. */
  time: number
}

/** Whether a quick drag, more sideways than not, asks to leave the page. */
export function leavesPage(start: Touched, end: Touched, width: number): boolean {
  const [right, down] = [end.x - start.x, end.y - start.y]
  if (Math.abs(right) <= 1.2 * Math.abs(down) || end.time - start.time >= 700) return false
  return right > 60 || (right < -80 && start.x > 0.75 * (width || 400))
}
