import { flushPromises } from '@vue/test-utils'
import { effectScope, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { runDuePlans } from '@/link/plans/run-plans'
import { planServer, rent } from '@/link/plans/test-plans'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { cacheEntryMetadata } from '@/storage/intake'
import { installRepository } from '@/storage/install'
import { listBookRows } from '@/storage/views'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { toast } from '@/ui/dialogs/toast'
import { usePlans } from './use-plans'

const STORED = 'cq_scheduled_plans:u:user-1:b:book-1'

let screen: EffectScope

async function open(...listed: ReturnType<typeof rent>[]) {
  answerRequests(planServer(listed).answers)
  screen = effectScope()
  const page = screen.run(() => usePlans())!
  await until(() => page.plans.value !== undefined)
  return page
}

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  await cacheEntryMetadata('category', [{ id: 'home', name: '居家', type: 'EXPENSE' }])
  await cacheEntryMetadata('account', [{ id: 'card', name: '银行卡' }])
})
afterEach(() => {
  cancelDialog()
  screen.stop()
})

test('the list shows what a run has said and what another tab has changed', async () => {
  const { plans } = await open(rent({ account_id: 'gone' }))
  expect(plans.value).toMatchObject([{ status: {} }])
  await runDuePlans()
  await flushPromises()
  expect(plans.value).toMatchObject([{ status: { error: '请在计划中重新选择有效分类和账户' } }])

  const leave = installRepository()
  localStorage.setItem(STORED, JSON.stringify([rent({ title: '新房租' })]))
  window.dispatchEvent(new StorageEvent('storage', { key: STORED }))
  await flushPromises()
  leave()
  expect(plans.value).toMatchObject([{ plan: { title: '新房租' } }])
})

test('two presses book once, and a failure says why', async () => {
  const { runNow } = await open(rent())
  await Promise.all([runNow(rent()), runNow(rent())])
  expect(listBookRows()).toHaveLength(1)
  expect(toast.message).toContain('已执行计划【房租】')

  await runNow(rent({ category_id: 'gone' }))
  expect(globalDialog.message).toBe('请在计划中重新选择有效分类和账户')
})
