import { setTimeout } from 'node:timers/promises'
import { finishInSlices, type SlicedWork } from '@/base/slices'
import type { Database } from '../database/database'

/** How long one transaction may work. To write it to the disk takes as long again, and more. */
export const PORTION_MS = 25

/** Does what bears one name one after the other. */
export function createTurns() {
  const latest = new Map<string, Promise<void>>()
  return <Result>(name: string, work: () => Promise<Result>): Promise<Result> => {
    const former = latest.get(name)
    const done = former ? former.then(work) : work()
    const forget = () => void (latest.get(name) === over && latest.delete(name))
    const over: Promise<void> = done.then(forget, forget)
    latest.set(name, over)
    return done
  }
}

let latestPause = Promise.resolve()

/**
 * Lets others in amid long work. To hear and answer a request takes several turns of the program, so one is not enough.
 * However much goes on at once, there is a pause after each piece of it.
 */
export const pause = () => (latestPause = latestPause.then(() => setTimeout(2, undefined)))

/** Does long work so that other requests are heard in between. */
export const inTurns = <Result>(work: SlicedWork<Result>) => finishInSlices(work, pause)

/**
 * Does the same to each of many, in transactions so short that the server hears others in between. Whoever repeats it
 * finishes what was cut off.
 */
export async function changeInPortions<Item>(
  database: Database,
  items: Iterable<Item>,
  change: (item: Item) => void,
  check = () => {},
) {
  const waiting = items[Symbol.iterator]()
  let next = waiting.next()
  while (!next.done) {
    const begun = performance.now()
    database.transaction(() => {
      check()
      while (!next.done && performance.now() - begun < PORTION_MS) {
        change(next.value)
        next = waiting.next()
      }
    })
    await pause()
  }
}
