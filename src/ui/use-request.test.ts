/*
 * Pins down when work started with `ask` or `act` counts as done, and when its failure may be
 * shown. Each test runs `useRequest` inside an effect scope that stands for a screen. Where timing
 * matters, `later` holds an answer back, so that a newer question, a change of book or person, or
 * a second press comes while the work is still under way. The device is emptied and signed in anew
 * before each test.
 */
import { effectScope } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { Failure } from '@/base/failure'
import { emptyDevice, later, signInHere } from '@/link/test-household'
import { announce } from '@/platform/events'
import { setActiveBook } from '@/storage/active-book'
import { useRequest } from './use-request'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

/**
 * `useRequest` registers its clean-up with `onScopeDispose`, so it has to run in a scope. Stopping
 * that scope is what leaving a screen does.
 */
const inScreen = (afterSync?: () => void) => {
  const screen = effectScope()
  return { ...screen.run(() => useRequest({ afterSync }))!, leave: () => screen.stop() }
}

test('only the newest question is answered', async () => {
  const { ask, busy } = inScreen()
  const first = later<string>()
  const heard: string[] = []
  // The push sits behind `current`, so an outdated answer ends the work before it is heard.
  const question = (answer: Promise<string>) => ask(async (current) => heard.push(await current(answer)))
  const early = question(first.promise)
  const late = question(Promise.resolve('late'))
  expect(await late).toBe(true)
  // The early answer comes after the late one is done. Its request is no longer `latest`, so
  // `current` throws, and `ask` gives false without a failure.
  first.settle('early')
  expect(await early).toBe(false)
  expect(heard).toEqual(['late'])
  expect(busy.value).toBe(false)
})

test.each([
  ['another book', () => setActiveBook('book-2')],
  ['another person', () => signInHere({ userId: 'user-2', token: 'token-2' })],
])('an answer, or a failure, never reaches %s', async (_whom, turn) => {
  const { ask, failure } = inScreen()
  const reply = later<void>()
  const heard = vi.fn()
  const asked = ask(async (current) => heard(await current(reply.promise)))
  await turn()
  // The identity captured at the start no longer holds, and `ask` does not tell late failures, so
  // even this one leaves `failure` empty.
  reply.fail(new Failure('没有权限'))
  expect(await asked).toBe(false)
  expect(heard).not.toHaveBeenCalled()
  expect(failure.value).toBe('')
})

test('two presses are one deed, and its failure is told in any case', async () => {
  const { act, busy, failure } = inScreen()
  const reply = later<void>()
  const book = vi.fn(() => reply.promise)
  const first = act(book)
  expect(busy.value).toBe(true)
  // `busy` is still true, so `act` gives false without calling `book`.
  expect(await act(book)).toBe(false)
  setActiveBook('book-2')
  // Unlike a question, a deed tells its failure after a change of book, as long as no newer
  // request has taken its place.
  reply.fail(new Failure('余额不足'))
  expect(await first).toBe(false)
  expect(book).toHaveBeenCalledTimes(1)
  expect(failure.value).toBe('余额不足')
  expect(await act(async () => {})).toBe(true)
  expect(failure.value).toBe('')
})

test("the browser's own words are never shown", async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { ask, failure } = inScreen()
  const full = new DOMException(
    'The current transaction exceeded its quota limitations.',
    'QuotaExceededError',
  )
  // A `DOMException` brings no sentence meant for people, so the fallback is shown and the error
  // itself goes to the console.
  await ask(() => Promise.reject(full), '保存失败，请重试')
  expect(failure.value).toBe('保存失败，请重试')
  expect(log).toHaveBeenCalledWith(full)
})

test('a screen that wants it asks again after a sync, until it is left', async () => {
  const load = vi.fn()
  const { leave, ask } = inScreen(load)
  announce('sync:completed')
  expect(load).toHaveBeenCalledTimes(1)
  let signal!: AbortSignal
  void ask(async (_current, given) => {
    signal = given
    // This work does not settle by itself, so the request is still open when the screen is left.
    // The signal was handed over synchronously, before `leave` runs.
    await new Promise(() => {})
  })
  leave()
  expect(signal.aborted).toBe(true)
  announce('sync:completed')
  expect(load).toHaveBeenCalledTimes(1)
})
