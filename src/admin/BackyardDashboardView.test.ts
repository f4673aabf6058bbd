import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getAdminPrivilegeToken } from '@/link/login/privileges'
import { answerRequests, emptyDevice, refusal } from '@/link/test-household'
import { announce } from '@/platform/events'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import BackyardDashboardView from './BackyardDashboardView.vue'

// What this page is, it knows from its address.
vi.hoisted(() => history.replaceState(null, '', '/admin-console/'))

const SETUP = {
  token: 'clear',
  expires_in: 900,
  is_new_setup: true,
  secret: 'K7QXG2LD',
  recovery_codes: ['7KQ4-M9XD', 'T2WF-8HRB'],
}

let view: VueWrapper
let answers: Parameters<typeof answerRequests>[0]

beforeEach(() => {
  emptyDevice()
  answers = {
    'POST /api/auth/login': ({ body }: any) => ({
      token: crypto.randomUUID(),
      user: { id: body.username, username: body.username, role: body.username === 'mama' ? 'user' : 'admin' },
    }),
    'GET /api/auth/me': { user: {} },
    'GET /api/books': [],
    'GET /api/admin/auth/privacy-status': {
      data: { has_2fa_configured: false, is_unlocked: false, remaining_seconds: 0 },
    },
    'POST /api/admin/auth/unlock-privacy': { data: SETUP },
  }
  answerRequests(answers)
  view = mount(BackyardDashboardView, { attachTo: document.body })
})

afterEach(() => {
  view.unmount()
  cancelDialog()
})

const text = () => document.body.textContent
const field = (label: string) =>
  [...document.querySelectorAll('label')].find((one) => one.textContent.includes(label))!
    .control as HTMLInputElement

function type(label: string, typed: string) {
  field(label).value = typed
  field(label).dispatchEvent(new Event('input'))
}

async function press(name: string) {
  const find = () =>
    [...document.querySelectorAll('button')].find((one) => one.textContent.includes(name) && !one.disabled)
  await vi.waitFor(() => expect(find()).toBeTruthy())
  // A button within a form sends it.
  find()!.click()
  await flushPromises()
}

async function signIn(name: string) {
  type('管理邮箱', name)
  type('登录密码', 'secret-1')
  await press('安全登入')
}

async function unlockFirst() {
  await press('2FA 解锁')
  await vi.waitFor(() => expect(text()).toContain('输入您的登录密码'))
  type('输入您的登录密码', 'secret-1')
  await press('安全核验并解锁')
  await vi.waitFor(() => expect(text()).toContain('7KQ4-M9XD'))
}

test('nobody but an operator comes in', async () => {
  await signIn('mama')
  await vi.waitFor(() => expect(globalDialog.message).toBe('非管理员账号无权访问 Backyard'))
  expect(text()).toContain('Backyard 管理后台登录')
  expect(field('登录密码').value).toBe('')
  expect(field('管理邮箱').value).toBe('mama')
})

test('no key and no click beside them loses the new codes', async () => {
  await signIn('guanjia')
  await unlockFirst()
  const dialog = document.querySelector<HTMLElement>('[role=dialog]')!
  dialog.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  dialog.parentElement!.click()
  await flushPromises()
  expect(text()).toContain('7KQ4-M9XD')
  await press('我已安全备份恢复码')
  await vi.waitFor(() => expect(text()).not.toContain('7KQ4-M9XD'))
  expect(getAdminPrivilegeToken()).toBe('clear')
})

test('an expired login takes the codes and the unlock with it, whoever comes next', async () => {
  await signIn('guanjia')
  await unlockFirst()
  answerRequests({ ...answers, 'GET /api/auth/me': refusal(401) })
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(globalDialog.message).toBe('管理员登录会话已过期，请重新登入'))
  expect(getAdminPrivilegeToken()).toBe('')
  expect(text()).not.toContain('7KQ4-M9XD')

  answerRequests(answers)
  await signIn('another')
  await vi.waitFor(() => expect(text()).toContain('隐私脱敏中'))
  expect(text()).not.toContain('7KQ4-M9XD')
  expect(document.querySelector('[role=dialog]')).toBeNull()
})

test('a late expiry tells nobody who has not signed in', async () => {
  announce('auth:unauthorized')
  await flushPromises()
  expect(globalDialog.visible).toBe(false)
})
