/** The time of the simulated world. It stands still until it is told to pass. */
export type Clock = ReturnType<typeof createClock>

interface Timer {
  at: number
  ring: () => unknown
}

export const MINUTE = 60_000
const LONGEST_WAIT = 60 * MINUTE

/**
 * Work in progress, in a database or on the server, takes no time: `settle` waits for it. Whatever does take time, a
 * message on its way as much as a timer, rings in its turn when the clock gets there.
 */
export function createClock(start: number, settle: () => Promise<void>) {
  const timers = new Map<number, Timer>()
  let time = start
  let made = 0
  let failure: unknown

  function setTimer(ring: () => unknown, delay = 0): number {
    made += 1
    timers.set(made, { at: time + Math.max(0, delay), ring })
    return made
  }

  /** A failure comes out as soon as the next timer has rung. */
  const attempt = (work: () => unknown) =>
    Promise.resolve()
      .then(work)
      .catch((error) => void (failure ??= error))

  /** False when no timer is due until then. */
  async function ringNext(latest: number): Promise<boolean> {
    let next: [id: number, Timer] | undefined
    for (const entry of timers) if (!next || entry[1].at < next[1].at) next = entry
    if (!next || next[1].at > latest) return false

    const [id, { at, ring }] = next
    timers.delete(id)
    time = at
    void attempt(ring)
    await settle()
    if (failure) throw failure
    return true
  }

  async function pass(ms: number) {
    const end = time + ms
    await settle()
    while (await ringNext(end));
    time = end
  }

  /** Lets as much time pass as an answer takes. */
  async function wait<T>(answer: Promise<T>): Promise<T> {
    let isOpen = true
    const close = () => (isOpen = false)
    answer.then(close, close)
    await settle()
    const latest = time + LONGEST_WAIT
    do {
      if (!isOpen) return answer
    } while (await ringNext(latest))
    throw new Error('Somebody waits in vain for an answer.')
  }

  return {
    now: () => time,
    setTimer,
    clearTimer: (id?: number) => void timers.delete(id!),
    attempt,
    pass,
    wait,
  }
}
