import nodeCrypto from 'node:crypto'
import { syncBuiltinESMExports } from 'node:module'
import timers from 'node:timers/promises'
import { createChance } from './chance'
import { createClock } from './clock'
import { createStory } from './story'

/** How long the server seems to have worked whenever it looks: a portion of work is over after a few steps. */
const LEAP_MS = 10

/** A new day begins in the midst of the story. */
const FIRST_EVENING = Date.parse('2027-03-01T23:30:00+08:00')

export type World = ReturnType<typeof createWorld>

/**
 * Time and chance as the seed has them, for everything that runs in this process: pages, databases and server. Until
 * `end` nothing here knows another clock or another random id.
 */
export function createWorld(seed: number) {
  const chance = createChance(seed)
  const { turn, settle, during, rest, setImmediate } = countWork()
  const clock = createClock(FIRST_EVENING, settle)
  const story = createStory(clock.now)
  let leaps = 0
  let isInOneGo = false
  let look: (() => Promise<void>) | undefined

  /** The server pauses in the midst of its work, and whatever else arrives meanwhile comes first. */
  async function pause() {
    if (look) await clock.attempt(look)
    await rest(new Promise<void>((resolve) => void clock.setTimer(resolve, chance.between(10, 3_000))))
  }

  const borrowed = [
    borrow(globalThis, { Date: dateOf(clock.now), setImmediate }),
    borrow(Math, { random: chance.next }),
    borrow(console, { error: (...texts: unknown[]) => story.tell('server', 'notes', ...texts) }),
    borrow(Blob.prototype, readingWith(during)),
    borrow(performance, { now: () => (isInOneGo ? leaps : ++leaps) * LEAP_MS }),
    borrow(timers, { setTimeout: pause }),
    borrow(globalThis.crypto, { randomUUID: chance.uuid }),
    borrow(nodeCrypto, {
      randomUUID: chance.uuid,
      randomInt: (limit: number) => chance.between(0, limit - 1),
      randomBytes: (size: number) => Buffer.from(Array.from({ length: size }, () => chance.between(0, 255))),
      scrypt: hashAtOnce,
    }),
  ]
  syncBuiltinESMExports()

  /** To the server such work seems to take no time, so that it never pauses. */
  async function inOneGo<T>(work: () => Promise<T>): Promise<T> {
    isInOneGo = true
    try {
      return await work()
    } finally {
      isInOneGo = false
    }
  }

  function end() {
    for (const giveBack of borrowed) giveBack()
    syncBuiltinESMExports()
  }

  return {
    chance,
    clock,
    turn,
    during,
    inOneGo,
    story,
    /** Sets what is done before each pause of the server. */
    onPause: (hook: () => Promise<void>) => void (look = hook),
    end,
  }
}

/** Files are read elsewhere. */
function readingWith(during: <T>(work: Promise<T>) => Promise<T>) {
  const { arrayBuffer, text } = Blob.prototype
  return {
    arrayBuffer(this: Blob) {
      return during(arrayBuffer.call(this))
    },
    text(this: Blob) {
      return during(text.call(this))
    },
  }
}

/** For passwords, which otherwise take long on purpose. */
function hashAtOnce(
  password: string,
  salt: Buffer,
  size: number,
  _: object,
  tell: (error: null, key: Buffer) => void,
) {
  const hash = nodeCrypto.createHash('sha512').update(salt).update(password).digest()
  tell(null, hash.subarray(0, size))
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

  /** For a pause in such work. */
  async function rest(pause: Promise<void>) {
    waiting -= 1
    await pause
    waiting += 1
  }

  function counted(task: () => void) {
    waiting += 1
    return setImmediate(() => {
      waiting -= 1
      task()
    })
  }
  return { turn, settle, during, rest, setImmediate: counted }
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
