import nodeCrypto from 'node:crypto'
import { syncBuiltinESMExports } from 'node:module'
import { createChance } from './chance'
import { createClock } from './clock'

const FIRST_MORNING = Date.parse('2027-03-01T08:00:00+08:00')

export type World = ReturnType<typeof createWorld>

/**
 * Time and chance as one seed has them, for everything that runs in this process: pages, databases and server. Until
 * `end` nothing in it knows another clock or another random id.
 */
export function createWorld(seed: number) {
  const chance = createChance(seed)
  const work = countWork()
  const clock = createClock(FIRST_MORNING, work)

  const borrowed = [
    borrow(globalThis, { Date: dateOf(clock.now), setImmediate: work.setImmediate }),
    borrow(Math, { random: chance.next }),
    borrow(globalThis.crypto, { randomUUID: chance.uuid }),
    borrow(nodeCrypto, {
      randomUUID: chance.uuid,
      randomInt: (end: number) => chance.between(0, end - 1),
      randomBytes: (size: number) => Buffer.from(Array.from({ length: size }, () => chance.between(0, 255))),
    }),
  ]
  syncBuiltinESMExports()

  function end() {
    for (const giveBack of borrowed) giveBack()
    syncBuiltinESMExports()
  }

  const story: string[] = []
  function note(who: string, ...what: unknown[]) {
    const time = new Date(clock.now()).toISOString().slice(11, 23)
    const texts = what.map((part) =>
      typeof part === 'string' ? part : part instanceof Error ? part.message : JSON.stringify(part),
    )
    story.push([time, who, ...texts].join(' ').replace(/(\w{8})-\w{4}-4\w{3}-8\w{3}-\w{12}/g, '$1'))
  }

  return { chance, clock, turn: work.turn, story, note, end }
}

/** The databases work in `setImmediate`: when none is left, and no promise goes on, everything has come to rest. */
function countWork() {
  const { setImmediate } = globalThis
  let open = 0
  const turn = () => new Promise<void>((resolve) => void setImmediate(resolve))

  async function settle() {
    do await turn()
    while (open)
  }

  const counted = (task: (...values: unknown[]) => void, ...values: unknown[]) => {
    open += 1
    return setImmediate(() => {
      open -= 1
      task(...values)
    })
  }
  return { turn, settle, setImmediate: counted }
}

const dateOf = (now: () => number) =>
  class extends Date {
    constructor(...values: [] | [number | string]) {
      super(...((values.length ? values : [now()]) as [number]))
    }
    static now = now
  }

function borrow(owner: object, replacements: object) {
  const own = Object.getOwnPropertyDescriptors(owner)
  const replaced = Object.keys(replacements)
  for (const [name, value] of Object.entries(replacements)) {
    Object.defineProperty(owner, name, { value, configurable: true, writable: true })
  }
  return () => {
    for (const name of replaced) {
      const former = own[name as keyof typeof own]
      if (former) Object.defineProperty(owner, name, former)
      else delete (owner as Record<string, unknown>)[name]
    }
  }
}
