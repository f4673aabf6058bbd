/*
 * Mounts the capture component and drives it from outside: payments arrive as announced events, a
 * change of visibility makes it look at the waiting ones again, and buttons are pressed by their
 * labels. Outcomes are read from the rendered text, the kept records and the counter. The
 * component answers asynchronously, so the tests wait with `until` for what should appear and let
 * pending promises run before they check that something stayed away.
 */
import { enableAutoUnmount, flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Failure } from '@/base/failure'
import { getCachedAccounts } from '@/link/metadata/entry-metadata'
import * as entries from '@/link/records/entries'
import { until } from '@/link/test-household'
import { announce } from '@/platform/events'
import { setActiveBook } from '@/storage/active-book'
import { cacheEntryMetadata } from '@/storage/intake'
import { readRecordsOf } from '@/storage/views'
import { confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import * as captures from './captures'
import AutomaticCapture from './AutomaticCapture.vue'
import { getAutoRecordCount } from './settings/auto-record-count'
import { loadAutoTrackingSettings, saveAutoTrackingSettings } from './settings/capture-settings'
import { householdWithAccounts, notice, screen } from './test-payments'

beforeEach(householdWithAccounts)
enableAutoUnmount(afterEach)
// The bridge, the clock and the spies are global to the test file, so one left behind would change
// the tests that follow.
afterEach(() => {
  delete window.AndroidBridge
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const PILL = '撤销入账'

/**
 * The label must match the whole text of a button. When none has it, the call fails at once
 * instead of passing without a press.
 */
const press = (capture: VueWrapper, label: string) =>
  capture
    .findAll('button')
    .find((button) => button.text() === label)!
    .trigger('click')

test('what has booked itself is told once, counted, and can be taken back', async () => {
  const capture = mount(AutomaticCapture)
  const payment = screen()
  announce('automation:candidate', payment)
  await until(() => capture.text().includes(PILL))
  expect(capture.text()).toContain('-¥25.00')
  expect(getAutoRecordCount()).toBe(1)

  // Taking the booking back removes the record but not the memory of the payment. The second
  // announcement and the return to the page therefore may not book it again, and the counter stays
  // at 1.
  await press(capture, PILL)
  await until(() => readRecordsOf().length === 0)
  announce('automation:candidate', payment)
  document.dispatchEvent(new Event('visibilitychange'))
  await flushPromises()
  expect(capture.text()).not.toContain(PILL)
  expect(getAutoRecordCount()).toBe(1)
})

test('who wants to be asked is asked once for each payment', async () => {
  saveAutoTrackingSettings({ ...loadAutoTrackingSettings(), mode: 'pill' })
  const capture = mount(AutomaticCapture)
  announce('automation:candidate', screen())
  await until(() => capture.text().includes('请点确认'))
  await capture.get('[title=关闭]').trigger('click')
  // This spy still calls through. It only shows when the list has been read again: without that
  // wait, the missing question could be checked before the component had a chance to ask.
  const listed = vi.spyOn(captures, 'localAutomationEvents')
  document.dispatchEvent(new Event('visibilitychange'))
  await until(() => listed.mock.calls.length > 0)
  await flushPromises()
  expect(capture.text()).not.toContain('请点确认')
  expect(capture.text()).toContain('动账待确认 1')

  // A payment with its own merchant and amount is asked about, although the one before was closed.
  // Its text amount 26.00 ends up in the record as the number 26.
  announce('automation:candidate', screen({ merchant: '兰州拉面馆', amount: '26.00' }))
  await until(() => capture.text().includes('兰州拉面馆'))
  await press(capture, '确认入账')
  await until(() => getAutoRecordCount() === 1)
  expect(readRecordsOf()).toMatchObject([{ notes: '兰州拉面馆', amount: 26, category_id: 'food' }])
})

test('a payment that can not be booked now waits in sight', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Replacing the whole booking call means that the mutation guard never marks the capture as
  // booked. It stays PENDING, so the next change of visibility can try it again once the real
  // function is back.
  vi.spyOn(entries, 'createTransaction').mockRejectedValue(new Failure('您在这个账本里不能记账'))
  const capture = mount(AutomaticCapture)
  announce('automation:candidate', screen())
  await until(() => capture.text().includes('动账待确认 1'))
  vi.mocked(entries.createTransaction).mockRestore()
  document.dispatchEvent(new Event('visibilitychange'))
  await until(() => capture.text().includes(PILL))
  await until(() => !capture.text().includes('动账待确认'))
})

test('a wallet that the book gets to know clears up what it was paid with long ago', async () => {
  const noon = Date.now()
  // Only Date is faked. The ordinary timers go on running while the test moves the clock by hand.
  vi.useFakeTimers({ toFake: ['Date'], now: noon })
  const capture = mount(AutomaticCapture)
  const huabei = { payment_channel: 'ALIPAY', account_hint: '花呗' }
  // One wallet payment is told of twice, by the screen and then by a notification. The first is
  // booked; the second has to wait, because it may be the same payment.
  announce('automation:candidate', screen({ ...huabei, source_package: 'A11Y_ALIPAY' }))
  await until(() => capture.text().includes(PILL))
  announce('automation:candidate', notice({ ...huabei, source_package: 'com.eg.android.AlipayGphone' }))
  await until(() => capture.text().includes('动账待确认 1'))
  // An hour passes before the wallet account arrives. The waiting notice must then disappear
  // without a second record, so the count of records stays at 1.
  vi.setSystemTime(noon + 3_600_000)
  await cacheEntryMetadata('account', [
    ...getCachedAccounts(),
    { id: 'huabei', name: '花呗', type: 'ALIPAY' },
  ])
  await until(() => !capture.text().includes('动账待确认'))
  expect(readRecordsOf()).toHaveLength(1)
})

/** The inbox with so many payments that wait. */
async function openInbox(count: number) {
  const capture = mount(AutomaticCapture, { attachTo: document.body })
  for (let told = 0; told < count; told++) {
    // Marked for review, these payments can't book themselves and stay in the inbox until a test
    // acts on them.
    announce('automation:candidate', screen({ requires_review: true, review_reason: 'simulation' }))
  }
  await until(() => capture.text().includes(`动账待确认 ${count}`))
  // The imports under way have to settle before the click. Afterwards the number of list items
  // shows that the inbox is open and filled.
  await vi.dynamicImportSettled()
  await capture.get('[aria-label=查看动账待办]').trigger('click')
  await until(() => capture.findAll('li').length === count)
  return capture
}

test('a hasty finger does not book the payment that comes next', async () => {
  const capture = await openInbox(2)
  // In one and the same moment.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // At least 100 taps are made, and more if no record exists by then. With setTimeout frozen, a
  // lock that is released by a timer can't open between them, so exactly one of the two payments
  // may be booked.
  for (let tap = 0; tap < 100 || !readRecordsOf().length; tap++) {
    await press(capture, '确认入账')
    await flushPromises()
  }
  expect(readRecordsOf()).toHaveLength(1)
  // Each look moves the frozen timers on by 50 ms until the button is enabled again. The second
  // payment can then be booked on purpose.
  await until(() => {
    vi.advanceTimersByTime(50)
    return capture.get('.primary-button').attributes('disabled') === undefined
  })
  await press(capture, '确认入账')
  await until(() => readRecordsOf().length === 2)
})

test('whoever agrees to empty an inbox does not empty that of another book', async () => {
  const capture = await openInbox(1)
  await press(capture, '一键清空')
  const clear = vi.spyOn(captures, 'clearAllAutomationInbox')
  // The book changes while the question is still open. Agreeing must close the dialog, yet the
  // consent was given for the former book and may not reach the new one.
  setActiveBook('book-2')
  confirmDialog()
  await flushPromises()
  expect(globalDialog.visible).toBe(false)
  expect(clear).not.toHaveBeenCalled()
})

test('a payment of nobody is not claimed while its kind is switched off: it would be lost', async () => {
  const nobodys = screen({ capture_user_id: '', capture_book_id: '' })
  const claimCapturedEvent = vi.fn()
  window.AndroidBridge = { getPendingOutbox: () => JSON.stringify([nobodys]), claimCapturedEvent }
  saveAutoTrackingSettings({ ...loadAutoTrackingSettings(), channel_wechat: false })
  const capture = mount(AutomaticCapture, { attachTo: document.body })
  await until(() => capture.text().includes('动账待确认 1'))
  await vi.dynamicImportSettled()
  await capture.get('[aria-label=查看动账待办]').trigger('click')
  await until(() => capture.text().includes('认领到当前账本'))
  await press(capture, '认领到当前账本')
  expect(globalDialog.message).toContain('相关采集开关处于关闭状态')
  // Closing the message is no consent: the claim must still not have been sent to the bridge
  // afterwards.
  confirmDialog()
  await flushPromises()
  expect(claimCapturedEvent).not.toHaveBeenCalled()
})

test('a list that can not be read anew stays, and says so', async () => {
  const capture = await openInbox(1)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Only the new reading fails. The entry that was already on show has to remain beside the
  // message.
  vi.spyOn(captures, 'localAutomationEvents').mockRejectedValue(new Error('closed'))
  announce('automation:inbox-changed')
  await until(() => capture.text().includes('没有读到最新的待办'))
  expect(capture.text()).toContain('星巴克')
})
