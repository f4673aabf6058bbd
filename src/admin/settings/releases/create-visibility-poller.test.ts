/*
 * Checks when the poller starts its runs, with fake timers and a faked `document.hidden`. Each run
 * leaves a promise in `runs` that the test settles or fails, so a run lasts as long as the test
 * wants. One poller serves all tests: it is started before each and stopped after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { later } from '@/link/test-household'
import { createVisibilityPoller } from './create-visibility-poller'

let runs: (ReturnType<typeof later<void>> & { signal: AbortSignal })[]
const onError = vi.fn()
const poller = createVisibilityPoller(
  (signal) => {
    const run = { ...later(), signal }
    runs.push(run)
    return run.promise
  },
  { onError },
)

beforeEach(() => {
  vi.useFakeTimers()
  runs = []
  onError.mockClear()
  // Comes before the start, because the first delay already depends on whether the page is hidden.
  look(true)
  poller.start()
})

afterEach(() => {
  poller.stop()
  vi.useRealTimers()
})

function look(isLooking: boolean) {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(!isLooking)
  document.dispatchEvent(new Event('visibilitychange'))
}

async function end(how: 'settle' | 'fail' = 'settle') {
  if (how === 'fail') runs.at(-1)!.fail(new Error('offline'))
  else runs.at(-1)!.settle()
  // No time passes, but waiting promises go on, so the poller has set its next timer before the
  // clock moves.
  await vi.advanceTimersByTimeAsync(0)
}

/** `look` and `leave` are people at the page, `end` and `fail` what becomes of a run, and a number is time that passes. */
type Step = 'look' | 'leave' | 'end' | 'fail' | number

// The last number counts the runs that have begun. Coming back after 14 seconds replaces the long
// wait by one of two seconds, so that run begins at 16 seconds.
test.each<[string, Step[], runs: number]>([
  ['not at once', [1_999], 0],
  ['after two seconds', [2_000], 1],
  ['never twice at the same time', [60_000], 1],
  ['two seconds after the end of the last run', [2_000, 5_000, 'end', 1_999], 1],
  ['and again', [2_000, 5_000, 'end', 2_000], 2],
  ['after a failure, too', [2_000, 'fail', 2_000], 2],
  ['rarely while nobody looks', ['leave', 14_999], 0],
  ['every quarter of a minute', ['leave', 15_000, 'end', 15_000], 2],
  ['soon after somebody has come back', ['leave', 14_000, 'look', 1_999], 0],
  ['two seconds after that', ['leave', 14_000, 'look', 2_000], 1],
  ['no more often for a look during a run', [2_000, 'leave', 'look', 30_000], 1],
])('it runs %s: %j', async (_, steps, count) => {
  for (const step of steps) {
    if (typeof step === 'number') await vi.advanceTimersByTimeAsync(step)
    else if (step === 'look' || step === 'leave') look(step === 'look')
    else await end(step === 'end' ? 'settle' : 'fail')
  }
  expect(runs).toHaveLength(count)
  expect(onError).toHaveBeenCalledTimes(steps.includes('fail') ? 1 : 0)
})

test('once stopped, it neither runs nor tells of what was on its way', async () => {
  await vi.advanceTimersByTimeAsync(2_000)
  poller.stop()
  expect(runs[0]!.signal.aborted).toBe(true)
  // The run fails after the stop, and `onError` must not hear of it.
  await end('fail')
  look(true)
  await vi.advanceTimersByTimeAsync(60_000)
  expect([runs.length, onError.mock.calls.length]).toEqual([1, 0])
})
