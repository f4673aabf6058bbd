import { flushPromises } from '@vue/test-utils'
import { expect, onTestFinished, test } from 'vitest'
import { announce } from '@/platform/events'
import { confirmDialog, globalDialog, showAppAlert } from '@/ui/dialogs/dialogs'
import { installLeftBookNotice } from './left-book-notice'

test('whoever is removed reads it, whatever else is said at the same moment', async () => {
  onTestFinished(installLeftBookNotice())
  announce('books:left', { name: '旅行', changes: 2 })
  void showAppAlert('你已不在这个账本中', '结清失败')
  await flushPromises()
  expect(globalDialog.title).toBe('结清失败')
  confirmDialog()
  await flushPromises()
  expect(globalDialog.message).toMatch(/「旅行」.*最后 2 项改动/)
  confirmDialog()
  await flushPromises()
  expect(globalDialog.visible).toBe(false)
})
