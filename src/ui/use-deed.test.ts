import { effectScope } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { Failure } from '@/base/failure'
import { later } from '@/link/test-household'
import { globalDialog } from './dialogs/dialogs'
import { useDeed } from './use-deed'

beforeEach(() => void (globalDialog.visible = false))

test('two presses are one deed, and other rows are other deeds', async () => {
  const { busy, isBusyWith, attempt } = useDeed()
  const reply = later<void>()
  const restore = vi.fn(() => reply.promise)
  const lunch = attempt('恢复失败', restore, undefined, 'lunch')
  expect(await attempt('恢复失败', restore, undefined, 'lunch')).toBe(false)
  expect(restore).toHaveBeenCalledTimes(1)
  expect(await attempt('恢复失败', async () => {}, undefined, 'tea')).toBe(true)
  expect([busy.value, isBusyWith('lunch'), isBusyWith('tea')]).toEqual([true, true, false])
  reply.settle()
  expect(await lunch).toBe(true)
  expect(busy.value).toBe(false)
})

test('a failure is told in its place, and in an alert to those who have left', async () => {
  const screen = effectScope()
  const { failure, attempt } = screen.run(() => useDeed({ inPlace: true }))!
  expect(await attempt('转账失败', () => Promise.reject(new Failure('余额不足')))).toBe(false)
  expect([failure.value, globalDialog.visible]).toEqual(['余额不足', false])

  const reply = later<void>()
  const late = attempt('转账失败', () => reply.promise)
  expect(failure.value).toBe('')
  screen.stop()
  reply.fail(new Failure('余额不足'))
  expect(await late).toBe(false)
  expect(globalDialog).toMatchObject({ visible: true, title: '转账失败', message: '余额不足' })
})

test('what was given up makes room at once, and says nothing any more', async () => {
  const { busy, failure, attempt, giveUp } = useDeed({ inPlace: true })
  const reply = later<void>()
  const reading = attempt('识别失败', () => reply.promise)
  giveUp()
  expect(busy.value).toBe(false)
  const next = attempt('识别失败', () => later<void>().promise)
  reply.fail(new Failure('识别不了'))
  expect([await reading, failure.value, busy.value]).toEqual([false, '', true])
  giveUp()
  void next
})
