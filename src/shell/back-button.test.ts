import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import { logout } from '@/link/login/change-login'
import { answerRequests, emptyDevice, signInHere } from '@/link/test-household'
import { appLocked } from '@/platform/app-lock'
import { createDisposables } from '@/platform/disposables'
import GlobalDialog from '@/ui/dialogs/GlobalDialog.vue'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { followBackButton } from './back-button'
import { refreshLoginState } from './login-state'
import AuthModal from './login/AuthModal.vue'
import { activeTab, selectTab, tabHistory } from './navigation'

let told: boolean[]
let scope = createDisposables()

beforeEach(async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
  refreshLoginState()
  selectTab('detail')
  tabHistory.value = ['detail']
  told = []
  window.AndroidBridge = { setCanGoBack: (can) => void told.push(can) }
  scope = createDisposables()
  followBackButton(scope)
})

afterEach(() => {
  scope.dispose()
  delete window.AndroidBridge
})

async function back() {
  const closed = window.__handleNativeBack!()
  await nextTick()
  return closed
}

/** Goes back until nothing is left, and gives the tabs on the way. */
async function wayBack() {
  const tabs: string[] = []
  while (await back()) tabs.push(activeTab.value)
  return tabs
}

test.each([
  ['by the tab bar', () => ['chart', 'asset'].forEach((tab) => selectTab(tab as never)), ['chart', 'detail']],
  ['by a link', () => (activeTab.value = 'asset'), ['detail']],
  [
    'by a link from another tab',
    () => {
      selectTab('mine')
      activeTab.value = 'asset'
    },
    ['mine', 'detail'],
  ],
  [
    'to and fro',
    () => {
      for (let turn = 0; turn < 15; turn++) ['chart', 'asset'].forEach((tab) => selectTab(tab as never))
    },
    [...Array.from({ length: 19 }, (_, step) => (step % 2 ? 'asset' : 'chart')), 'detail'],
  ],
])('who went %s finds the way back to the ledger, and out', async (_how, go, tabs) => {
  go()
  await nextTick()
  expect(await wayBack()).toEqual(tabs)
  expect(told).toEqual([false, true, false])
})

test('behind the lock nothing closes, and what is open there keeps the page', async () => {
  const page = mount(GlobalDialog, { attachTo: document.body })
  selectTab('asset')
  appLocked.value = true
  expect(await back()).toBe(false)

  void showAppAlert('还没存好')
  await nextTick()
  expect([await back(), page.text()]).toEqual([true, expect.stringContaining('还没存好')])

  appLocked.value = false
  expect(await wayBack()).toEqual(['asset', 'detail'])
  page.unmount()
})

test('whoever has to sign in can close what lies over the login, and then only leave', async () => {
  await logout()
  refreshLoginState()
  const login = mount(AuthModal, { attachTo: document.body, props: { modelValue: true, canClose: false } })
  const dialog = mount(GlobalDialog, { attachTo: document.body })
  void showAppAlert('密码不对')
  await nextTick()
  expect([await back(), await back()]).toEqual([true, false])
  await login.setProps({ canClose: true })
  expect(await back()).toBe(true)
  expect(login.emitted('update:modelValue')).toEqual([[false]])
  login.unmount()
  dialog.unmount()
})

test('a swipe is one step back, also where the browser has gone back by itself before the page hears of it', async () => {
  selectTab('chart')
  selectTab('asset')
  await nextTick()
  history.replaceState({ step: 1 }, '')
  window.dispatchEvent(new PopStateEvent('popstate'))
  await nextTick()
  const finger = { identifier: 0, target: document.body, clientY: 400 }
  for (const [type, clientX] of [
    ['touchstart', 10],
    ['touchend', 300],
  ] as const) {
    const touches = [new Touch({ ...finger, clientX })]
    window.dispatchEvent(
      new TouchEvent(type, { touches: type === 'touchstart' ? touches : [], changedTouches: touches }),
    )
  }
  await nextTick()
  expect(activeTab.value).toBe('chart')
})
