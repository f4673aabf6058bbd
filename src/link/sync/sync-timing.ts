/** How often a device asks for news while nothing of its own waits. */
export const PULL_EVERY_MS = 15_000

/** When the engine should look again, in milliseconds; nothing while there is no use in it. */
export function nextSyncDelay(state: {
  online: boolean
  visible: boolean
  authenticated: boolean
  pending: boolean
  backoff: number
}): number | undefined {
  if (!state.online || !state.visible || !state.authenticated) return undefined
  return state.pending ? Math.max(2_000, state.backoff) : PULL_EVERY_MS
}

/**
 * Lets one run proceed at a time. All who ask while it goes on are served by one more run, and wait for that. A run
 * that fails ends the series.
 */
export function coalesceRuns(run: () => Promise<unknown>): () => Promise<void> {
  let asked = 0
  let series: Promise<void> | undefined

  async function serveAll() {
    let served: number
    try {
      do {
        served = asked
        await run()
      } while (served !== asked)
    } finally {
      // Here and not a moment later: whoever asks from now on needs a new series.
      series = undefined
    }
  }

  return () => {
    asked += 1
    series ??= serveAll()
    return series
  }
}

/** One timer for one purpose: setting it again moves it. */
export function createAlarm(ring: () => unknown) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const clear = () => clearTimeout(timer)
  const set = (ms: number) => {
    clear()
    timer = setTimeout(ring, ms)
  }
  return { set, clear }
}

/** Waits longer after each failure, and never quite as long as another device does. */
export function createBackoff() {
  const steps = [2_000, 5_000, 10_000, 30_000]
  let step = 0
  let delay = steps[0]!
  return {
    delay: () => delay,
    reset() {
      step = 0
      delay = steps[0]!
    },
    advance() {
      step = Math.min(step + 1, steps.length - 1)
      delay = Math.floor(steps[step]! * (0.8 + Math.random() * 0.4))
    },
  }
}
