import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { appLocked, isAppLockConfigured } from '@/platform/app-lock'
import SecurityLockModal from './SecurityLockModal.vue'

enableAutoUnmount(afterEach)
beforeEach(() => localStorage.clear())

const openPage = () => mount(SecurityLockModal, { attachTo: document.body })
type Page = ReturnType<typeof openPage>

const button = (page: Page, name: string) => page.findAll('button').find((one) => one.text() === name)!
const codeOf = (page: Page) => /([\da-f]{4}-){7}[\da-f]{4}/.exec(page.text())?.[0] ?? ''
const wait = { timeout: 10_000 }

async function type(page: Page, ...secrets: string[]) {
  for (const [index, secret] of secrets.entries()) {
    await page.findAll('input[type=password]')[index]!.setValue(secret)
  }
}

async function keepCode(page: Page) {
  await button(page, '生成新的本机锁恢复码').trigger('click')
  await page.get('input[type=checkbox]').setValue(true)
  return codeOf(page)
}

async function save(page: Page, expected: string) {
  await page.get('form').trigger('submit')
  await vi.waitFor(() => expect(page.text()).toContain(expected), wait)
}

test('a PIN is set, changed and removed by whoever knows the present one', async () => {
  const page = openPage()
  const canSave = () => button(page, '保存本机锁').attributes('disabled') === undefined
  await keepCode(page)
  expect(canSave()).toBe(true)
  await button(page, '生成新的本机锁恢复码').trigger('click')
  expect(canSave()).toBe(false)
  const code = await keepCode(page)

  await type(page, '246810', '246811')
  await save(page, '请核对两次 PIN 并保存恢复码')
  await type(page, '246810', '246810')
  expect(codeOf(page)).toBe(code)
  await save(page, '本机锁已保存，原账目未改变。')
  expect([isAppLockConfigured(), codeOf(page)]).toEqual([true, ''])

  await keepCode(page)
  await type(page, '999999', '135790', '135790')
  await save(page, '解锁信息不正确，请重试')
  const typed = page.findAll<HTMLInputElement>('input[type=password]').map(({ element }) => element.value)
  expect(typed).toEqual(['', '135790', '135790'])

  await type(page, code)
  await button(page, '验证并关闭本机锁').trigger('click')
  await vi.waitFor(() => expect(page.text()).toContain('本机锁已关闭，账目与待同步操作仍保留。'), wait)
  expect(isAppLockConfigured()).toBe(false)
})

test('the page closes before it locks', async () => {
  localStorage.setItem('cq_app_lock_v2', 'a lock')
  const page = openPage()
  await button(page, '立即锁定').trigger('click')
  expect([page.emitted('back')?.length, appLocked.value]).toEqual([1, true])
  appLocked.value = false
})
