import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { countFailure, forgetFailures, secondsToWait } from './attempts'

beforeEach(() => {
  localStorage.clear()
  vi.useFakeTimers({ toFake: ['Date'] })
})
afterEach(() => void vi.useRealTimers())

function fail(times: number) {
  for (let time = 0; time < times; time++) countFailure()
}

test.each([
  [0, 0],
  [4, 0],
  [5, 1],
  [6, 2],
  [9, 16],
  [10, 32],
  [11, 60],
  [40, 60],
])('after %i failures the next attempt waits %i s', (failures, seconds) => {
  fail(failures)
  expect(secondsToWait()).toBe(seconds)
})

test('a wait passes, and only a success forgets the failures', () => {
  fail(6)
  vi.setSystemTime(Date.now() + 1001)
  expect(secondsToWait()).toBe(1)
  vi.setSystemTime(Date.now() + 999)
  expect(secondsToWait()).toBe(0)
  fail(1)
  expect(secondsToWait()).toBe(4)
  forgetFailures()
  fail(1)
  expect(secondsToWait()).toBe(0)
})

test('a clock that is set back keeps nobody waiting for years', () => {
  fail(11)
  vi.setSystemTime(Date.now() - 400 * 86_400_000)
  expect(secondsToWait()).toBe(0)
})

test.each(['{broken', 'null', '{"count":-3,"until":"soon"}', '{"count":4.5,"until":null}'])(
  'with %s stored, counting begins anew',
  (stored) => {
    localStorage.setItem('cq_app_lock_attempts', stored)
    fail(4)
    expect(secondsToWait()).toBe(0)
    fail(1)
    expect(secondsToWait()).toBe(1)
  },
)
