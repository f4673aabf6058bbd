/*
 * Checks the scope from createDisposables with fake timers and plain objects. Handlers and
 * undoings write into one list or one mock, so a test can compare order and number of calls at
 * once. The three tests cover what happens at the end of a scope, after it, and to members put on
 * foreign objects.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createDisposables } from './disposables'

afterEach(() => void vi.useRealTimers())

test('everything started in a scope ends with it, in order and once', () => {
  vi.useFakeTimers()
  const heard: string[] = []
  const target = new EventTarget()
  const scope = createDisposables()
  scope.on(target, 'ring', () => heard.push('ring'))
  scope.timeout(() => heard.push('early'), 10)
  scope.timeout(() => heard.push('late'), 100)
  scope.interval(() => heard.push('tick'), 20)
  scope.add(() => heard.push('first'))
  scope.add(() => heard.push('second'))

  target.dispatchEvent(new Event('ring'))
  // At 25 ms the timeout of 10 and the first tick at 20 have run; the next tick at 40 and the
  // timeout of 100 must never come.
  vi.advanceTimersByTime(25)
  scope.dispose()
  scope.dispose()
  target.dispatchEvent(new Event('ring'))
  vi.advanceTimersByTime(200)
  expect(heard).toEqual(['ring', 'early', 'tick', 'first', 'second'])
})

test('nothing starts after the end', () => {
  vi.useFakeTimers()
  const scope = createDisposables()
  scope.dispose()
  const called = vi.fn()
  const target = new EventTarget()
  const page: { hook?: unknown } = {}
  scope.on(target, 'ring', called)
  scope.timeout(called, 1)
  scope.interval(called, 1)
  scope.expose(page, 'hook', called)
  target.dispatchEvent(new Event('ring'))
  vi.advanceTimersByTime(10)
  expect([called.mock.calls.length, page]).toEqual([0, {}])
  // An undoing handed in after the end runs at once, which makes this the only call.
  scope.add(called)
  expect(called).toHaveBeenCalledOnce()
})

test('an exposed member gives way to what stood there, unless someone replaced it', () => {
  const page: Record<string, string> = { former: 'old', taken: 'old' }
  const scope = createDisposables()
  scope.expose(page, 'former', 'ours')
  scope.expose(page, 'added', 'ours')
  scope.expose(page, 'taken', 'ours')
  expect(page).toEqual({ former: 'ours', added: 'ours', taken: 'ours' })
  page.taken = 'theirs'
  scope.dispose()
  expect(page).toEqual({ former: 'old', taken: 'theirs' })
})
