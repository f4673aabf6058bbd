export type Swipe = 'next' | 'previous' | 'week' | 'month'

/** What a drag over the calendar asks for. A hand with a mouse is less sure than a finger. */
export function readSwipe(right: number, down: number, byMouse = false): Swipe | undefined {
  const [sideways, upright] = [Math.abs(right), Math.abs(down)]
  if (sideways > (byMouse ? 40 : 35) && sideways > 1.1 * upright) return right < 0 ? 'next' : 'previous'
  if (upright > (byMouse ? 35 : 30) && upright > 1.1 * sideways) return down < 0 ? 'week' : 'month'
  return undefined
}

/** A sum in few letters: 1.2万, 300, 12.5. */
export function shortAmount(value: number): string {
  if (value >= 100_000_000) return `${withOneDecimal(value / 100_000_000)}亿`
  return value >= 10_000 ? `${withOneDecimal(value / 10_000)}万` : withOneDecimal(value)
}

const withOneDecimal = (value: number) => value.toFixed(1).replace(/\.0$/, '')
