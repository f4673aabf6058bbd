/** Work that says, by yielding, where it may pause. */
export type SlicedWork<Result> = Generator<void, Result>

const SLICE_MS = 8
const BATCH = 256

/** Handles every item, with a pause between batches. */
export function* inBatches<Item>(items: Iterable<Item>, handle: (item: Item) => void): SlicedWork<void> {
  let handled = 0
  for (const item of items) {
    handle(item)
    handled += 1
    if (handled % BATCH === 0) yield
  }
}

/** The result of the work, or nothing when it fails. */
export function* orNothing<Result>(work: SlicedWork<Result>): SlicedWork<Result | undefined> {
  try {
    return yield* work
  } catch {
    return undefined
  }
}

export function finishNow<Result>(work: SlicedWork<Result>): Result {
  for (;;) {
    const step = work.next()
    if (step.done) return step.value
  }
}

/** Gives the page a turn after every 8 ms of work. `turn` may throw to abandon the rest. */
export async function finishInSlices<Result>(
  work: SlicedWork<Result>,
  turn: () => unknown = nextTurn,
): Promise<Result> {
  let begun = performance.now()
  for (;;) {
    const step = work.next()
    if (step.done) return step.value
    if (performance.now() - begun < SLICE_MS) continue
    await turn()
    begun = performance.now()
  }
}

/** A posted message comes back at once, where browsers delay a timer. */
export function nextTurn(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

/** Sorts a list so long that it must pause. What comes in order takes one look only. */
export function* sortInBatches<Item>(
  items: Item[],
  compare: (a: Item, b: Item) => number,
): SlicedWork<Item[]> {
  if (items.length <= BATCH) {
    yield
    return [...items].sort(compare)
  }
  const middle = items.length >> 1
  const left = yield* sortInBatches(items.slice(0, middle), compare)
  const right = yield* sortInBatches(items.slice(middle), compare)
  if (compare(left.at(-1)!, right[0]!) <= 0) return [...left, ...right]

  const sorted: Item[] = []
  let from = 0
  yield* inBatches(left, (item) => {
    while (from < right.length && compare(right[from]!, item) < 0) sorted.push(right[from++]!)
    sorted.push(item)
  })
  return [...sorted, ...right.slice(from)]
}
