/** A stretch of a text. */
export interface Place {
  start: number
  end: number
}

/** Something found in a text, and where. */
export interface Found<Value> extends Place {
  value: Value
}

export const isIn = (place: Place) => (found: Place) => place.start <= found.start && found.start < place.end

/** The text without some of its stretches. It keeps its length, so that places in it stay true. */
export function blankOut(text: string, stretches: Place[]): string {
  const letters = text.split('')
  for (const { start, end } of stretches) letters.fill(' ', start, end)
  return letters.join('')
}
