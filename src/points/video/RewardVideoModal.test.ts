/*
 * Plays rewarded videos on a clock moved by hand and checks which result their promises report.
 * The overlay must be mounted first, because the tests start videos through the trigger that is
 * then in place on `RewardedAdService`. A countdown of 15 seconds follows, then a claim that gets
 * a canned answer, and its outcome settles the promise.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, later, refusal, signInHere } from '@/link/test-household'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { FINISHED, LEFT_EARLY, RewardedAdService } from './rewarded-ads'
import RewardVideoModal from './RewardVideoModal.vue'

const CLAIM = 'POST /api/points/ad-reward'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  // Signing in comes first, on the real clock. Only intervals are faked, so the countdown waits
  // for `watch` while promises go on.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
})
afterEach(() => {
  vi.useRealTimers()
  // A refused claim opens the shared dialog, which would otherwise still be visible in the next
  // test.
  cancelDialog()
})

function start(answer: unknown) {
  const sent = answerRequests({ [CLAIM]: answer })
  const overlay = mount(RewardVideoModal)
  const told = vi.fn()
  void RewardedAdService.adModalTrigger!('ticket-1').then(told)
  const press = (text: string) =>
    overlay
      .findAll('button')
      .find((button) => button.text().includes(text))!
      .trigger('click')
  return { sent, overlay, told, press }
}

async function watch(seconds: number) {
  // The ticks fire at once, but the claim and the redrawn overlay need the flush after them.
  vi.advanceTimersByTime(seconds * 1000)
  await flushPromises()
}

test('whoever watches to the end gets the reward once, whatever they were asked before', async () => {
  const answer = later<object>()
  const { sent, overlay, told, press } = start(() => answer.promise)
  await watch(10)
  await press('跳过')
  expect(overlay.text()).toContain('再看 5 秒即可获得 10 积分')
  // Five of these ten seconds reach the end. The interval is cleared there, so the others do
  // nothing.
  await watch(10)
  expect(overlay.text()).not.toContain('确定要离开吗')
  // No seconds remain, so closing leaves the result to the claim, which is still unanswered.
  await press('关闭')
  expect(told).not.toHaveBeenCalled()

  answer.settle({ message: '' })
  await vi.waitFor(() => expect(told.mock.calls).toEqual([[FINISHED]]))
  expect(sent.map(({ body }) => body)).toEqual([{ ticket: 'ticket-1' }])
})

test('whoever leaves early gets nothing, and hears nothing', async () => {
  const { sent, overlay, told, press } = start({ message: '' })
  await watch(10)
  await press('跳过')
  await press('继续观看')
  await watch(2)
  await press('跳过')
  expect(overlay.text()).toContain('再看 3 秒')
  await press('残忍离开')
  // Leaving cleared the interval, so even 20 more seconds send no claim.
  await watch(20)
  expect(told.mock.calls).toEqual([[LEFT_EARLY]])
  expect([sent, globalDialog.visible, overlay.text()]).toEqual([[], false, ''])
})

test('a refused claim is told, and is no reward', async () => {
  const { overlay, told } = start(refusal(409, { detail: '激励广告尚未开通' }))
  await watch(15)
  await vi.waitFor(() => expect(told.mock.calls).toEqual([[LEFT_EARLY]]))
  expect(globalDialog).toMatchObject({ visible: true, message: '激励广告尚未开通' })
  expect(overlay.text()).toBe('')
})

test('a video that is taken away, or followed by another, was left', async () => {
  const { overlay, told } = start({ message: '' })
  const second = RewardedAdService.adModalTrigger!('ticket-2')
  await flushPromises()
  expect(told.mock.calls).toEqual([[LEFT_EARLY]])
  overlay.unmount()
  expect(await second).toBe(LEFT_EARLY)
})
