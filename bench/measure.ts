export const now = () => performance.now()

export async function time(run: () => unknown): Promise<number> {
  const began = now()
  await run()
  return now() - began
}

export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b)
  return sorted[Math.floor(sorted.length / 2)]!
}

/** Times two things in turn, so that both meet the same noise, and gives the median of each. */
export async function compare(
  rounds: number,
  ours: () => unknown,
  bare: () => unknown,
  before: () => unknown = () => {},
) {
  const times = { ours: [] as number[], bare: [] as number[] }
  for (let round = 0; round < rounds; round++) {
    await before()
    times.bare.push(await time(bare))
    times.ours.push(await time(ours))
  }
  return { ours: median(times.ours), bare: median(times.bare) }
}

/** Runs something and tells the longest task of the page meanwhile; what the browser does not report is below 50 ms. */
export async function longestTask(run: () => unknown): Promise<number> {
  let longest = 0
  const observer = new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) longest = Math.max(longest, duration)
  })
  // The task that called ends first, and the last one is reported late.
  await pause()
  observer.observe({ type: 'longtask' })
  await run()
  await pause()
  observer.disconnect()
  return longest
}

const pause = () => new Promise((resolve) => setTimeout(resolve, 100))
