/** Cuts a list into pieces, so that the page can draw between the work on one and the next. */
export function* chunksOf<T>(items: T[], size: number): Generator<T[]> {
  for (let start = 0; start < items.length; start += size) yield items.slice(start, start + size)
}
