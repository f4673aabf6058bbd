/** Of every ring; how large it is seen follows from the drawing around it. */
export const RING_RADIUS = 44
const CIRCUMFERENCE = 2 * Math.PI * RING_RADIUS

/** A part of a ring, as the strokes of a circle that begins at its top. */
export interface Arc {
  /** Its length, and that of the rest of the ring. */
  strokeDasharray: string
  strokeDashoffset: number
}

/** Arcs that follow each other, as long as their shares in percent. */
export function layArcs(percentages: number[]): Arc[] {
  let end = 0
  return percentages.map((percentage) => {
    const length = (percentage / 100) * CIRCUMFERENCE
    const start = end
    end += length
    return {
      strokeDasharray: `${length.toFixed(2)} ${(CIRCUMFERENCE - length).toFixed(2)}`,
      strokeDashoffset: 0 - start,
    }
  })
}
