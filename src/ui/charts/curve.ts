/** A place in a drawing; `y` grows downwards. */
export interface Place {
  x: number
  y: number
}

/** The part of a drawing in which a curve runs. */
export interface Plot {
  left: number
  right: number
  top: number
  bottom: number
}

/** The control points of a curve lie this far away, measured by the neighbours of its points. */
const BEND = 0.16

/** Spreads amounts over the width of the plot, and over its height from the lowest to the highest that it shows. */
export function placeAmounts(
  amounts: number[],
  { left, right, top, bottom }: Plot,
  [lowest, highest]: [lowest: number, highest: number],
): Place[] {
  return amounts.map((amount, index) => ({
    x: left + (amounts.length > 1 ? index / (amounts.length - 1) : 0.5) * (right - left),
    y: bottom - ((amount - lowest) / (highest - lowest)) * (bottom - top),
  }))
}

export const straightPath = (points: Place[]) =>
  points.map(({ x, y }, index) => `${index ? 'L' : 'M'} ${x} ${y}`).join(' ')

/** A curve through all points. Between two of them it stays between their heights. */
export function smoothPath(points: Place[]): string {
  if (points.length < 3) return straightPath(points)
  const [first, ...others] = points
  const curves = others.map((to, index) => {
    const from = points[index]!
    const before = points[index - 1] ?? from
    const after = points[index + 2] ?? to
    const within = (y: number) => Math.min(Math.max(y, Math.min(from.y, to.y)), Math.max(from.y, to.y))
    const leaving = { x: from.x + (to.x - before.x) * BEND, y: within(from.y + (to.y - before.y) * BEND) }
    const arriving = { x: to.x - (after.x - from.x) * BEND, y: within(to.y - (after.y - from.y) * BEND) }
    return `C ${[leaving, arriving, to].map((place) => written(place, ',')).join(' ')}`
  })
  return [`M ${written(first!, ' ')}`, ...curves].join(' ')
}

/** What lies between a line through the points and the floor. */
export const areaUnder = (points: Place[], line: string, floor: number) =>
  points.length
    ? `${line} L ${points.at(-1)!.x.toFixed(1)} ${floor} L ${points[0]!.x.toFixed(1)} ${floor} Z`
    : ''

/** The number of the point that is nearest to a width in the drawing; of two, the earlier one. */
export function nearestPoint(points: Place[], x: number): number {
  const distances = points.map((point) => Math.abs(point.x - x))
  return distances.indexOf(Math.min(...distances))
}

const written = ({ x, y }: Place, between: string) => x.toFixed(1) + between + y.toFixed(1)
