import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, later, signInHere } from '@/link/test-household'
import { loadNotifications } from '@/link/notices/notices'
import type { AppNotification } from '@/protocol/notices'
import { open } from '@/shell/navigation'
import NoticeDialog from './NoticeDialog.vue'
import NotificationCenterModal from './NotificationCenterModal.vue'
import { kindOf, previewOf } from './notice-texts'

const notice = (id: string, fields: Partial<AppNotification> = {}): AppNotification => ({
  id,
  title: `notice ${id}`,
  content: '',
  category: 'ACTIVITY',
  sent_at: '2026-12-31T08:00:00Z',
  ...fields,
})

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

test.each([
  ['## 你好\n\n**禾禾** 的 [活动](https://a.example) `开始`了', '你好 禾禾 的 活动 开始了'],
  ['  ### 一\n二 # 三', '一 二 # 三'],
  ['\n![茶.png](/api/a.png)\n> *趁热*喝', '趁热喝'],
  [undefined, ''],
])('the beginning of "%s" is "%s"', (content, text) => expect(previewOf(content)).toBe(text))

test.each([
  ['ANNOUNCEMENT', '官方公告'],
  ['PROMOTION', '系统通知'],
  ['', '系统通知'],
])('a notice of the kind "%s" is called %s', (category, label) => {
  expect(kindOf({ category }).label).toBe(label)
})

test('a notice is read by opening it, and its gift is asked for once', async () => {
  const answer = later<object>()
  const reward = { points: 20, ai_points: 0, is_claimed: false, is_expired: false }
  const sent = answerRequests({
    'GET /api/notifications/active': [notice('a', { reward }), notice('b', { category: 'REMINDER' })],
    'POST /api/notifications/a/claim': () => answer.promise,
  })
  const page = mount(NotificationCenterModal, { attachTo: document.body })
  await vi.waitFor(() => expect(page.text()).toContain('2未读'))

  await page.get('#notification-toggle-a').trigger('click')
  expect(page.text()).toContain('1未读')
  const claim = page.findAll('button').find((button) => button.text() === '领取福利')!
  await claim.trigger('click')
  await claim.trigger('click')
  expect(claim.text()).toBe('领取中…')
  answer.settle({ message: '已领取 20 积分' })
  await flushPromises()
  await vi.waitFor(() => expect(page.text()).toContain('已领取'))
  expect(sent.filter(({ method }) => method === 'POST')).toHaveLength(1)
  page.unmount()
})

test('a notice has one filled button: its gift, and after that the way on', async () => {
  const reward = { points: 20, ai_points: 0, is_claimed: false, is_expired: false }
  answerRequests({
    'GET /api/notifications/active': [notice('a', { reward, action_url: 'https://a.example' })],
    'POST /api/notifications/a/claim': {},
  })
  await loadNotifications()
  const dialog = mount(NoticeDialog, { props: { modelValue: true } })
  const filled = () => dialog.findAll('.primary-button').map((button) => button.text())
  expect(filled()).toEqual(['领取福利'])
  await dialog.get('.primary-button').trigger('click')
  await vi.waitFor(() => expect(filled()).toEqual(['立即前往 ›']))
})

test('a link in the text of a notice leads to our own screen, not out of the page', async () => {
  const openWindow = vi.spyOn(window, 'open').mockReturnValue(null)
  answerRequests({
    'GET /api/notifications/active': [notice('c', { content: '月底了，[看看预算](coinquill://budget)' })],
  })
  const page = mount(NotificationCenterModal, { attachTo: document.body })
  await vi.waitFor(() => expect(page.text()).toContain('notice c'))
  await page.get('#notification-toggle-c').trigger('click')
  const click = new MouseEvent('click', { bubbles: true, cancelable: true })
  page.get('a').element.dispatchEvent(click)
  expect([open.budget, click.defaultPrevented, openWindow.mock.calls]).toEqual([true, true, []])
  page.unmount()
})
