import { setImmediate } from 'node:timers/promises'
import type { Database } from '../database/database'

const PORTION_MS = 40

/**
 * Does the same to each of many, in transactions so short that the server hears others in between. Whoever repeats it
 * finishes what was cut off.
 */
export async function inPortions<Item>(database: Database, items: Item[], change: (item: Item) => void) {
  let done = 0
  while (done < items.length) {
    const begun = performance.now()
    database.transaction(() => {
      while (done < items.length && performance.now() - begun < PORTION_MS) change(items[done++]!)
    })
    await setImmediate()
  }
}
