import { setImmediate } from 'node:timers/promises'
import type { Database } from '../database/database'

/** To write it to the disk takes as long again, and more. */
const PORTION_MS = 25

/**
 * Does the same to each of many, in transactions so short that the server hears others in between. Whoever repeats it
 * finishes what was cut off.
 */
export async function inPortions<Item>(
  database: Database,
  items: Iterable<Item>,
  change: (item: Item) => void,
) {
  const waiting = items[Symbol.iterator]()
  let next = waiting.next()
  while (!next.done) {
    const begun = performance.now()
    database.transaction(() => {
      while (!next.done && performance.now() - begun < PORTION_MS) {
        change(next.value)
        next = waiting.next()
      }
    })
    await setImmediate()
  }
}
