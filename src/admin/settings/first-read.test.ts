/*
 * Opens four settings pages while none of their reads is answered, then presses every button and
 * submits every form found. Only reads may go out, and the text must not present a missing count
 * as zero.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { setAdminPrivilegeToken } from '@/link/login/privileges'
import { answerRequests, emptyDevice, signInHere } from '@/link/test-household'
import { mountInConsole } from '../test-console'
import AccessTokensPage from './access-tokens/AccessTokensPage.vue'
import QuotesPage from './quotes/QuotesPage.vue'
import ReleasesPage from './releases/ReleasesPage.vue'
import SmsPage from './sms/SmsPage.vue'

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  // With the privilege set, a locked page cannot be the reason why nothing is sent.
  setAdminPrivilegeToken('unlocked')
})

test.each([
  ['text messages', SmsPage],
  ['access tokens', AccessTokensPage],
  ['releases', ReleasesPage],
  ['quotes', QuotesPage],
])('as long as nothing could be read, nothing on the page for %s can be changed', async (_, Page) => {
  const sent = answerRequests({})
  const page = mountInConsole(Page)
  await vi.waitFor(() => expect(page.find('[role=alert]').exists()).toBe(true))
  // One after the other, since a click may change what the next one meets.
  for (const button of page.findAll('button')) await button.trigger('click')
  for (const form of page.findAll('form')) await form.trigger('submit')
  await vi.waitFor(() => expect(page.find('[role=alert]').exists()).toBe(true))
  // Buttons may ask to read again, so GET requests are allowed.
  expect(sent.filter(({ method }) => method !== 'GET')).toEqual([])
  // What nobody knows is not none.
  expect(page.text()).not.toMatch(/\b0\s*(枚|条|活跃)/)
  page.unmount()
})
