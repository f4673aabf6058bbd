import { DAY_MS } from '../dates'

/** The most days in a row among days in their order. */
export function longestRun(days: string[]): number {
  let longest = 0
  let run = 0
  let expected = 0
  for (const day of days.map(Date.parse)) {
    run = day === expected ? run + 1 : 1
    longest = Math.max(longest, run)
    expected = day + DAY_MS
  }
  return longest
}
