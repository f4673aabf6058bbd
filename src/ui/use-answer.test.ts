import { effectScope, nextTick, ref, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Failure } from '@/base/failure'
import { emptyDevice, later, signInHere } from '@/link/test-household'
import { setAppLocked } from '@/platform/app-lock'
import { announce } from '@/platform/events'
import { setActiveBook } from '@/storage/active-book'
import { useAnswer } from './use-answer'

let screen: EffectScope

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  screen = effectScope()
})
afterEach(() => screen.stop())

/** A question whose replies come when the test wants them. */
function ask(question?: () => unknown) {
  const replies: ReturnType<typeof later<string>>[] = []
  const signals: AbortSignal[] = []
  const asked = screen.run(() =>
    useAnswer((signal) => {
      question?.()
      signals.push(signal)
      replies.push(later<string>())
      return replies.at(-1)!.promise
    }, '读取失败，请重试'),
  )!
  const { answer, busy, failure } = asked
  return { ...asked, replies, signals, shown: () => [answer.value, busy.value, failure.value] }
}

const settled = async () => {
  await nextTick()
  await nextTick()
}

test('an answer about one thing is never shown for another', async () => {
  const month = ref('2027-01')
  const { replies, signals, shown } = ask(() => month.value)
  replies[0]!.settle('January')
  await settled()
  expect(shown()).toEqual(['January', false, ''])
  month.value = '2027-02'
  await settled()
  month.value = '2027-03'
  await settled()
  expect(shown()).toEqual([undefined, true, ''])
  expect(signals[1]!.aborted).toBe(true)
  replies[2]!.settle('March')
  await settled()
  replies[1]!.settle('February')
  await settled()
  expect(shown()).toEqual(['March', false, ''])
})

test.each([
  ['another book', () => setActiveBook('book-2')],
  ['another person', () => signInHere({ userId: 'user-2', token: 'token-2' })],
])('neither an answer nor a failure reaches %s', async (_whom, turn) => {
  const { replies, shown } = ask()
  replies[0]!.settle('theirs')
  await settled()
  announce('sync:completed')
  await turn()
  replies[1]!.fail(new Failure('没有权限'))
  await settled()
  expect(shown()).toEqual([undefined, true, ''])
})

test('after a sync the former answer stands until there is a newer one', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { replies, signals, shown } = ask()
  replies[0]!.settle('old')
  await settled()
  announce('sync:completed')
  expect(shown()).toEqual(['old', true, ''])
  replies[1]!.fail(new DOMException('The quota has been exceeded.', 'QuotaExceededError'))
  await settled()
  expect(shown()).toEqual(['old', false, '读取失败，请重试'])
  expect(log).toHaveBeenCalledOnce()
  announce('online')
  replies[2]!.settle('new')
  await settled()
  expect(shown()).toEqual(['new', false, ''])

  screen.stop()
  announce('sync:completed')
  expect([replies.length, signals[2]!.aborted]).toEqual([3, true])
})

test('a question that gives nothing is not asked', async () => {
  const { answer, busy } = screen.run(() => useAnswer(() => undefined))!
  await settled()
  expect([answer.value, busy.value]).toEqual([undefined, false])
})

test('while the application is locked nothing is asked, and once it is unlocked everything is', async () => {
  const { replies } = ask()
  setAppLocked(true)
  await settled()
  announce('online')
  expect(replies).toHaveLength(1)
  setAppLocked(false)
  await settled()
  expect(replies).toHaveLength(2)
})
