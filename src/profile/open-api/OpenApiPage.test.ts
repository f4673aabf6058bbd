import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { answerRequests, emptyDevice, later, signInHere, until } from '@/link/test-household'
import type { PatStatus } from '@/protocol/programs'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import OpenApiPage from './OpenApiCenterModal.vue'

beforeEach(emptyDevice)
enableAutoUnmount(afterEach)

test('nobody ends a token that their page has not heard of yet without being asked', async () => {
  await signInHere()
  const status = later<PatStatus>()
  const sent = answerRequests({ 'GET /api/v1/pat/token': () => status.promise })
  const page = mount(OpenApiPage)
  const button = page.findAll('button').find((one) => one.text() === '生成专属令牌')!
  await button.trigger('click')
  status.settle({ has_token: true, token_prefix: 'hehe_abc', used_today: 3, daily_quota: 200 })
  await until(() => globalDialog.visible)
  expect(globalDialog.message).toContain('旧快捷指令失效')
  cancelDialog()
  await until(() => page.text().includes('重新生成'))
  expect(sent.map(({ method }) => method)).not.toContain('POST')
})
