/*
 * Mounts the update dialog in a browser and checks what it offers for two canned answers of the
 * version check: an Android package, or adding the page to the home screen. The dialog asks by
 * itself once mounted, so its text has to be waited for.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice } from '@/link/test-household'
import AppUpdateModal from './AppUpdateModal.vue'

const release = (platform: string, version_name: string) => ({
  has_update: true,
  latest_version: { platform, version_name, version_code: 400, download_url: '/download/hehe.apk' },
})

test('a browser is offered the application for phones, whatever else has been released', async () => {
  emptyDevice()
  answerRequests({
    'GET /api/system/version/check': ({ query }: any) =>
      query.platform === 'android' ? release('android', 'v2.0.137') : release('windows', 'v3.0.0'),
  })
  const dialog = mount(AppUpdateModal, { attachTo: document.body, props: { modelValue: true } })
  await vi.waitFor(() => expect(dialog.text()).toContain('最新稳定版 v2.0.137'))
  expect(dialog.text()).toContain('Android 通用版')
  dialog.unmount()
})

test('where there is none, the page itself goes to the home screen', async () => {
  emptyDevice()
  answerRequests({ 'GET /api/system/version/check': { has_update: false } })
  const dialog = mount(AppUpdateModal, { attachTo: document.body, props: { modelValue: true } })
  await vi.waitFor(() => expect(dialog.text()).toContain('当前网页端已是最新'))
  expect(dialog.text()).toContain('添加到主屏幕')
  dialog.unmount()
})
