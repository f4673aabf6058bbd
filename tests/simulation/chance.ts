/** Everything that is left to chance, and the same again for the same seed. */
export type Chance = ReturnType<typeof createChance>

export function createChance(seed: number) {
  let state = seed

  /** From 0 up to, but not including, 1. */
  function next(): number {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }

  const between = (lowest: number, highest: number) => lowest + Math.floor(next() * (highest - lowest + 1))
  const pick = <T>(choices: readonly T[]): T => choices[Math.floor(next() * choices.length)]!

  /** Picks each choice as often as its weight says. */
  function weigh<T>(choices: readonly (readonly [weight: number, choice: T])[]): T {
    let left = next() * choices.reduce((total, [weight]) => total + weight, 0)
    return choices.find(([weight]) => (left -= weight) < 0)![1]
  }

  const hex = (digits: number) => Array.from({ length: digits }, () => between(0, 15).toString(16)).join('')
  const uuid = () => [hex(8), hex(4), `4${hex(3)}`, `8${hex(3)}`, hex(12)].join('-') as UUID

  return { next, between, pick, weigh, uuid, happens: (share: number) => next() < share }
}

type UUID = ReturnType<Crypto['randomUUID']>
