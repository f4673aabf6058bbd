import { answer } from '@/platform/database'

/**
 * Everything in a range, page by page in key order, so that the browser can draw in between. While a page is worked on
 * the next one is being read.
 */
export async function* pagesOf<Row>(
  store: IDBObjectStore,
  range?: IDBKeyRange,
  size = 1000,
): AsyncGenerator<Row[]> {
  let page: Row[] = await answer(store.getAll(range, size))
  while (page.length === size) {
    const next = answer(store.getAll(rangeAfter(keyOf(page.at(-1)!, store), range), size))
    yield page
    page = await next
  }
  yield page
}

/** All pages as one list. */
export async function joined<Row>(pages: AsyncIterable<Row[]>): Promise<Row[]> {
  const all: Row[][] = []
  for await (const page of pages) all.push(page)
  return all.flat()
}

export function keyOf(record: unknown, { keyPath }: IDBObjectStore): IDBValidKey {
  const member = (name: string) => (record as Record<string, IDBValidKey>)[name]!
  return typeof keyPath === 'string' ? member(keyPath) : keyPath!.map(member)
}

function rangeAfter(key: IDBValidKey, range?: IDBKeyRange): IDBKeyRange {
  return range?.upper === undefined
    ? IDBKeyRange.lowerBound(key, true)
    : IDBKeyRange.bound(key, range.upper, true, range.upperOpen)
}
