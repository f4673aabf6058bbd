import nodeCrypto from 'node:crypto'
import { syncBuiltinESMExports } from 'node:module'
import { createChance } from './chance'
import { createClock } from './clock'
import { createStory } from './story'

const FIRST_MORNING = Date.parse('2027-03-01T08:00:00+08:00')

export type World = ReturnType<typeof createWorld>

/**
 * Time and chance as the seed has them, for everything that runs in this process: pages, databases and server. Until
 * `end` nothing here knows another clock or another random id.
 */
export function createWorld(seed: number) {
  const chance = createChance(seed)
  const { turn, settle, during, setImmediate } = countWork()
  const clock = createClock(FIRST_MORNING, settle)

  const borrowed = [
    borrow(globalThis, { Date: dateOf(clock.now), setImmediate }),
    borrow(Math, { random: chance.next }),
    borrow(globalThis.crypto, { randomUUID: chance.uuid }),
    borrow(nodeCrypto, {
      randomUUID: chance.uuid,
      randomInt: (limit: number) => chance.between(0, limit - 1),
      randomBytes: (size: number) => Buffer.from(Array.from({ length: size }, () => chance.between(0, 255))),
    }),
  ]
  syncBuiltinESMExports()

  function end() {
    for (const giveBack of borrowed) giveBack()
    syncBuiltinESMExports()
  }

  return { chance, clock, turn, during, story: createStory(clock.now), end }
}

/** The databases work in `setImmediate`. When nothing waits there, and no promise goes on, all has come to rest. */
function countWork() {
  const { setImmediate } = globalThis
  let waiting = 0

  /** One step of everything that is at work. */
  const turn = () => new Promise<void>((resolve) => void setImmediate(resolve))

  async function settle() {
    for (;;) {
      await turn()
      if (!waiting) return
    }
  }

  /** For work that goes on elsewhere, such as reading a file. */
  async function during<T>(work: Promise<T>): Promise<T> {
    waiting += 1
    try {
      return await work
    } finally {
      waiting -= 1
    }
  }

  function counted(task: () => void) {
    waiting += 1
    return setImmediate(() => {
      waiting -= 1
      task()
    })
  }
  return { turn, settle, during, setImmediate: counted }
}

export const dateOf = (now: () => number) =>
  class extends Date {
    constructor(...values: [] | [number | string]) {
      super(...((values.length ? values : [now()]) as [number]))
    }
    static now = now
  }

/** Puts things in the place of an object's own; the result gives those back. */
function borrow(owner: object, replacements: object): () => void {
  const own = Object.keys(replacements).map(
    (name) => [name, Object.getOwnPropertyDescriptor(owner, name)] as const,
  )
  for (const [name, value] of Object.entries(replacements)) {
    Object.defineProperty(owner, name, { value, configurable: true, writable: true })
  }
  return () => {
    for (const [name, former] of own) {
      if (former) Object.defineProperty(owner, name, former)
      else Reflect.deleteProperty(owner, name)
    }
  }
}
