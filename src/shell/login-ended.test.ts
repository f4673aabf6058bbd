import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { markLoginExpired } from '@/link/login/credentials'
import { answerRequests, downloadBook, emptyDevice, signInHere } from '@/link/test-household'
import { createDisposables } from '@/platform/disposables'
import { cancelDialog, confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { show, type PlainLayer } from './navigation'
import * as tabs from './tabs'
import { mountLayer } from './test-layer'

const scope = createDisposables()
const asked = vi.fn()
scope.on(window, 'auth:reauthenticate', asked)

let screen: VueWrapper

beforeEach(async () => {
  emptyDevice()
  answerRequests({ 'GET /api/system/version/history': [] })
  await signInHere()
  asked.mockClear()
})
afterEach(() => screen.unmount())

async function press(text: string) {
  const find = () =>
    [...document.querySelectorAll('button')].find((one) =>
      (one.getAttribute('aria-label') ?? one.textContent).includes(text),
    )
  // The file of a screen takes its time to load.
  await vi.waitFor(() => expect(find()).toBeTruthy(), 10_000)
  find()!.click()
}

test.each<PlainLayer>(['recycleBin', 'family', 'invoices'])(
  'where the login has ended, %s says so and leads to a new one',
  async (name) => {
    markLoginExpired()
    show(name)
    screen = await mountLayer(name)
    await press('重新登录')
    expect(document.body.textContent).toContain('云端登录已过期')
    expect(asked).toHaveBeenCalledOnce()
  },
)

test('releases are there for everybody', async () => {
  markLoginExpired()
  show('versionHistory')
  screen = await mountLayer('versionHistory')
  await vi.waitFor(() => expect(document.body.textContent).toContain('暂无历史版本记录'))
})

test('nobody types the PIN of their vault in vain', async () => {
  await downloadBook()
  localStorage.setItem('cq_vault_pin_hash:u:user-1', 'server_secured')
  screen = mount(() => h(tabs.asset.screen), { attachTo: document.body })
  markLoginExpired()
  await press('安全解锁')
  await vi.waitFor(() => expect(globalDialog.visible).toBe(true))
  expect(globalDialog.message).toContain('云端登录已过期')
  confirmDialog()
  await vi.waitFor(() => expect(asked).toHaveBeenCalledOnce())
  cancelDialog()
})
