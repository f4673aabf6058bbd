/** The time of the simulated world. It stands still until it is told to pass. */
export type Clock = ReturnType<typeof createClock>

interface Timer {
  at: number
  ring: () => unknown
}

export const MINUTE = 60_000

/**
 * Work in progress (databases, the server) takes no time: `settle` waits for it. Everything that does take time, timers
 * and messages alike, rings in order when the clock gets there.
 */
export function createClock(start: number, work: { settle(): Promise<void> }) {
  const timers = new Map<number, Timer>()
  let time = start
  let made = 0
  let failure: Error | undefined

  function setTimer(ring: () => unknown, delay = 0): number {
    made += 1
    timers.set(made, { at: time + Math.max(0, delay), ring })
    return made
  }

  async function ringNext(latest: number): Promise<boolean> {
    let next: [number, Timer] | undefined
    for (const entry of timers) if (!next || entry[1].at < next[1].at) next = entry
    if (!next || next[1].at > latest) return false
    timers.delete(next[0])
    time = Math.max(time, next[1].at)
    const { ring } = next[1]
    new Promise((resolve) => resolve(ring())).catch((error) => (failure ??= error))
    await work.settle()
    if (failure) throw failure
    return true
  }

  async function pass(ms: number) {
    const end = time + ms
    await work.settle()
    while (await ringNext(end));
    time = end
  }

  /** Lets as much time pass as it takes to get an answer. */
  async function wait<T>(answer: Promise<T>): Promise<T> {
    let isOpen = true
    const settled = () => (isOpen = false)
    answer.then(settled, settled)
    await work.settle()
    while (isOpen && (await ringNext(time + 10 * MINUTE)));
    if (isOpen) throw new Error('Nothing more happens, and the answer never comes.')
    return answer
  }

  return { now: () => time, setTimer, clearTimer: (id?: number) => void timers.delete(id!), pass, wait }
}
