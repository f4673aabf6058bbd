/** Cuts a list into pieces, so that the page can draw between the work on one and the next. */
export function* chunksOf<T>(items: T[], size = 100): Generator<T[]> {
  for (let start = 0; start < items.length; start += size) yield items.slice(start, start + size)
}

/**
 * Does the same for every item of a long list and gives the results in order. After each piece the database has to answer
 * first, and the page has a turn.
 */
export async function inPieces<T, Result>(items: T[], work: (item: T) => Promise<Result>): Promise<Result[]> {
  const results: Result[] = []
  for (const some of chunksOf(items)) results.push(...(await Promise.all(some.map(work))))
  return results
}
