import { expect, onTestFinished, test } from 'vitest'
import { announce } from '@/platform/events'
import { confirmDialog, globalDialog, showAppAlert, showAppPrompt } from '@/ui/dialogs/dialogs'
import { installLeftBookNotice } from './left-book-notice'

/** What follows from a press has happened by then. */
const aMoment = () => new Promise((resolve) => setTimeout(resolve))
const shown = () => globalDialog.visible && globalDialog.message

test.each([
  [0, 0, '在那里记的账都留在账本里。'],
  [2, 0, '只有最后 2 项改动没有得到云端确认，已原样存入本机归档。'],
  [2, 1, '只有最后 2 项改动和 1 张凭证图片没有得到云端确认'],
  [0, 1, '只有 1 张凭证图片没有得到云端确认'],
])('%i changes and %i pictures that stay unsent are told of until it was read', async (...left) => {
  const [changes, pictures, text] = left
  onTestFinished(installLeftBookNotice())
  announce('books:left', { name: '旅行', changes, pictures })
  expect(shown()).toMatch(new RegExp(`^您已不在账本「旅行」中.*${text}`))

  // What they had pressed was not done.
  void showAppAlert('账号或账本已切换', '修改失败')
  await aMoment()
  expect(shown()).toBe('账号或账本已切换')
  confirmDialog()
  await aMoment()
  expect(shown()).toContain(text)
  confirmDialog()
  await aMoment()
  expect(shown()).toBe(false)
})

test('it waits for whoever is typing an answer', async () => {
  onTestFinished(installLeftBookNotice())
  const name = showAppPrompt('创建新账本')
  announce('books:left', { name: '旅行', changes: 0, pictures: 0 })
  globalDialog.inputValue = '装修'
  confirmDialog()
  expect(await name).toBe('装修')
  await aMoment()
  expect(globalDialog.title).toBe('已离开账本')
})
