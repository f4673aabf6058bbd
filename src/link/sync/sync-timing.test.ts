import { afterEach, expect, test, vi } from 'vitest'
import { later, until } from '../test-household'
import { coalesceRuns, createBackoff, nextSyncDelay } from './sync-timing'

afterEach(() => void vi.restoreAllMocks())

test.each([
  ['changes wait', { pending: true, backoff: 1_500 }, 2_000],
  ['changes wait after failures', { pending: true, backoff: 30_000 }, 30_000],
  ['nothing waits', { backoff: 30_000 }, 15_000],
  ['the device is offline', { pending: true, online: false }, undefined],
  ['nobody looks', { visible: false }, undefined],
  ['nobody is signed in', { authenticated: false }, undefined],
])('when %s', (_, state, delay) => {
  const calm = { online: true, visible: true, authenticated: true, pending: false, backoff: 2_000 }
  expect(nextSyncDelay({ ...calm, ...state })).toBe(delay)
})

test('each failure waits longer, up to half a minute and a little', () => {
  const random = vi.spyOn(Math, 'random').mockReturnValue(0)
  const backoff = createBackoff()
  const delays = Array.from({ length: 4 }, () => (backoff.advance(), backoff.delay()))
  expect(delays).toEqual([4_000, 8_000, 24_000, 24_000])
  random.mockReturnValue(0.999999)
  backoff.advance()
  expect(backoff.delay()).toBe(35_999)
  backoff.reset()
  expect(backoff.delay()).toBe(2_000)
})

test('whoever asks during a run is served by one more', async () => {
  const runs: ReturnType<typeof later<void>>[] = []
  const ask = coalesceRuns(() => {
    runs.push(later())
    return runs.at(-1)!.promise
  })
  const answers = [ask(), ask(), ask()]
  expect(runs).toHaveLength(1)
  runs[0]!.settle()
  await until(() => runs.length > 1)
  runs[1]!.settle()
  await Promise.all(answers)
  expect(runs).toHaveLength(2)
})

test('a run that fails tells all who asked, and the next one starts anew', async () => {
  const run = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue(undefined)
  const ask = coalesceRuns(run)
  const answers = [ask(), ask()]
  for (const answer of answers) await expect(answer).rejects.toThrow('offline')
  await ask()
  expect(run).toHaveBeenCalledTimes(2)
})

test.each([0, 1, 2, 3, 4, 5])('nobody is forgotten who asks %i turns after the last', async (turns) => {
  const run = vi.fn().mockResolvedValue(undefined)
  const ask = coalesceRuns(run)
  void ask()
  for (let turn = 0; turn < turns; turn++) await Promise.resolve()
  await ask()
  expect(run).toHaveBeenCalledTimes(2)
})
