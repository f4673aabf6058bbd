/*
 * Exercises the dialog state without any component: the tests open a dialog, then confirm, cancel
 * or announce an event, and await the promise. All calls write to the same globalDialog object, so
 * a dialog left open by one test is cancelled when the next one opens its own.
 */
import { expect, test } from 'vitest'
import { friendlyErrorText } from '@/base/failure'
import { announce } from '@/platform/events'
import {
  cancelDialog,
  confirmDialog,
  globalDialog,
  showAppAlert,
  showAppConfirm,
  showAppPrompt,
} from './dialogs'

test('a confirmation gives the answer and hides the dialog', async () => {
  const first = showAppConfirm('删除后将无法恢复。')
  expect(globalDialog).toMatchObject({ visible: true, type: 'confirm', title: '请确认操作' })
  confirmDialog()
  expect(await first).toBe(true)
  expect(globalDialog.visible).toBe(false)

  const second = showAppConfirm('再来一次？')
  cancelDialog()
  expect(await second).toBe(false)
})

test('a newer dialog cancels the older one, and the answer goes to the newer', async () => {
  const confirmed = showAppConfirm('第一个')
  const typed = showAppPrompt('第二个', '', '', '旧名字')
  // Each call runs up to the opening of its dialog before it returns, so by now the first two are
  // settled. cancelDialog reads the type before the new content replaces it, which is why the
  // confirmation gives false and the prompt null.
  const told = showAppAlert('第三个')
  expect(await confirmed).toBe(false)
  expect(await typed).toBeNull()
  expect(globalDialog).toMatchObject({ visible: true, message: '第三个' })
  confirmDialog()
  await expect(told).resolves.toBeUndefined()
})

test('with another book or login a question is cancelled, and an alert stays', async () => {
  const confirmed = showAppConfirm('删除这笔账？')
  announce('sync:book_changed')
  expect(await confirmed).toBe(false)

  const typed = showAppPrompt('新标签')
  announce('auth:logout')
  expect(await typed).toBeNull()

  // An alert does not pass through ask, so no listener ties it to the book or the login.
  void showAppAlert('已切换账本')
  announce('sync:book_changed')
  expect(globalDialog.visible).toBe(true)
})

test('a prompt waits for text and trims it', async () => {
  const typed = showAppPrompt('新标签', '', '', '   ')
  // Three spaces trim to nothing, so confirming leaves the promise pending and the dialog open.
  confirmDialog()
  expect(globalDialog.visible).toBe(true)
  globalDialog.inputValue = ' 聚餐 '
  confirmDialog()
  expect(await typed).toBe('聚餐')
})

test.each([
  ['', '网络或服务异常，请稍后重试'],
  ['TypeError: FAILED to Fetch', '网络连接异常，请检查网络设置或稍后重试'],
  ['Fetch failed', '网络连接异常，请检查网络设置或稍后重试'],
  ['fetch failed: 账本不存在', 'fetch failed: 账本不存在'],
  ['余额不足', '余额不足'],
])('the alert for "%s" reads "%s"', (text, shown) => {
  expect(friendlyErrorText(text)).toBe(shown)
})
