import { setImmediate } from 'node:timers/promises'
import { finishInSlices, type SlicedWork } from '@/base/slices'
import type { Database } from '../database/database'

/** How long one transaction may work. To write it to the disk takes as long again, and more. */
export const PORTION_MS = 25

/** Does so much at once of what bears one name. The rest waits, the first one to come goes first. */
export function createTurns(atOnce = 1) {
  const queues = new Map<string, { busy: number; waiting: (() => void)[] }>()
  return async <Result>(name: string, work: () => Promise<Result>): Promise<Result> => {
    const queue = queues.get(name) ?? { busy: 0, waiting: [] }
    queues.set(name, queue)
    if (queue.busy < atOnce) queue.busy += 1
    else await new Promise<void>((begin) => queue.waiting.push(begin))
    try {
      return await work()
    } finally {
      const next = queue.waiting.shift()
      if (next) next()
      else if (!(queue.busy -= 1)) queues.delete(name)
    }
  }
}

/** The program lets in one caller in each of its turns, and to hear and answer them takes it a few more. */
const TURNS = 50

let latestPause = Promise.resolve()

/**
 * Lets others in amid long work. However much goes on at once, there is a pause after each piece of it. It is counted in
 * turns: on a busy computer any short time may be over before somebody was heard.
 */
export const pause = () => (latestPause = latestPause.then(letOthersIn))

async function letOthersIn() {
  for (let turn = 0; turn < TURNS; turn += 1) await setImmediate()
}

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
