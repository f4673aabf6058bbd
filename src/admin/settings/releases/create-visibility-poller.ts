interface Options {
  /** Between the end of one run and the next, in ms. */
  delayMs?: number
  /** The same while nobody looks at the page. */
  hiddenDelayMs?: number
  onError?: (error: unknown) => void
}

/** Runs a task again and again, one run at a time, until it is stopped. What is on its way by then hears of it by the signal. */
export function createVisibilityPoller(
  task: (signal: AbortSignal) => Promise<unknown>,
  { delayMs = 2_000, hiddenDelayMs = 15_000, onError }: Options = {},
) {
  let current = new AbortController()
  const stop = () => current.abort()

  function start() {
    stop()
    current = new AbortController()
    const { signal } = current
    let timer: ReturnType<typeof setTimeout> | undefined

    function wait() {
      clearTimeout(timer)
      timer = setTimeout(run, document.hidden ? hiddenDelayMs : delayMs)
    }

    async function run() {
      timer = undefined
      try {
        await task(signal)
      } catch (error) {
        if (!signal.aborted) onError?.(error)
      }
      if (!signal.aborted) wait()
    }

    document.addEventListener('visibilitychange', () => timer && wait(), { signal })
    signal.addEventListener('abort', () => clearTimeout(timer))
    wait()
  }

  return { start, stop }
}
