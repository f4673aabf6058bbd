import { expect, test as base, type BrowserContext, type Locator, type Page } from '@playwright/test'
import { emptyDataFolder, startServer, type RunningServer } from './server'

export { expect } from '@playwright/test'

/** Each journey has a server of its own on an empty data folder. */
export const test = base.extend<{ server: RunningServer }>({
  server: async ({ browser }, use) => {
    const folder = emptyDataFolder()
    const server = await startServer(folder.path)
    await use(server)
    // A device left open would go on asking for its server, beside the next journey.
    await Promise.all(browser.contexts().map((context) => context.close()))
    await server.stop()
    folder.remove()
  },
  baseURL: async ({ server }, use) => use(server.address),
})

export const PASSWORD = '桂花载酒-2027'

/** Opens the application and registers a new user. */
export async function register(page: Page, phone = '13800138000') {
  await page.goto('/')
  await fillRegistration(page, phone)
}

export async function fillRegistration(page: Page, phone: string) {
  await page.getByText('没有账号？去注册').click()
  await finishRegistration(page, phone)
}

/** The form is open already for whoever follows an invitation. */
export async function finishRegistration(page: Page, phone: string) {
  await page.getByPlaceholder('请输入手机号').fill(phone)
  await page.getByPlaceholder('设置登录密码 (至少6位)').fill(PASSWORD)
  await page.getByRole('button', { name: '立即注册并登录' }).click()
  await hear(page, '注册成功')
  await loginIsGone(page)
}

/** Signs in on another device. */
export async function signIn(page: Page, phone = '13800138000') {
  await page.goto('/')
  await fillLogin(page, phone)
}

export async function fillLogin(page: Page, phone = '13800138000') {
  await page.getByLabel('手机号或账号').fill(phone)
  await page.getByLabel('登录密码').fill(PASSWORD)
  await page.getByRole('button', { name: '登 录' }).click()
  await hear(page, '登录成功')
  await loginIsGone(page)
}

/** On a slow machine it still fades while the next dialog is open. */
const loginIsGone = (page: Page) => page.locator('[aria-labelledby=login-title]').waitFor({ state: 'hidden' })

/** Waits for a success that is told in passing, as a screen reader hears it. */
export const hear = (page: Page, message: string | RegExp) =>
  page.locator('[aria-live=polite]').filter({ hasText: message }).first().waitFor({ state: 'attached' })

export async function openSyncCenter(page: Page) {
  await page.getByTitle('点击打开数据同步中心').click()
  return page.getByRole('dialog', { name: '数据同步与全景中心' })
}

/** The way to the login for whoever goes on without one. */
export async function signInAgain(page: Page) {
  const centre = await openSyncCenter(page)
  await centre.getByRole('button', { name: '重新登录以恢复云同步' }).click()
}

/** Syncs by hand until the news of another device is there. */
export function fetchNews(page: Page, news: Locator) {
  return expect(async () => {
    const centre = await openSyncCenter(page)
    await centre.getByRole('button', { name: '立即手动对齐云端' }).click()
    await hear(page, '待同步队列已处理')
    await centre.getByRole('button', { name: '关闭同步中心' }).click()
    await expect(news).toBeVisible({ timeout: 2_000 })
  }).toPass({ timeout: 30_000 })
}

/** Waits until the page would open without a network too, with all its screens. */
export async function waitForWorker(page: Page) {
  await page.evaluate(() => navigator.serviceWorker.ready)
  await expect.poll(() => page.evaluate(() => Boolean(navigator.serviceWorker.controller))).toBe(true)
}

/** Asks the server as the page would. */
export function askServer(page: Page, path: string, body?: object) {
  return page.evaluate(
    async ([address, content]) => {
      const { token } = JSON.parse(sessionStorage.getItem('cq_cloud_session_v1')!)
      const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
      const reply = await fetch(address, { method: content ? 'POST' : 'GET', headers, body: content })
      return reply.json()
    },
    [path, body && JSON.stringify(body)] as const,
  )
}

/** Opens a book in another currency and goes on in it. */
export async function openBook(page: Page, currency: string): Promise<string> {
  const { id } = await askServer(page, '/api/books', { name: `${currency} 账本`, currency })
  await page.evaluate((bookId) => {
    const user = JSON.parse(localStorage.getItem('cq_user')!)
    localStorage.setItem(`cq_active_book_${user.id}`, bookId)
  }, id)
  await page.reload()
  return id
}

export interface Entry {
  type?: '支出' | '收入'
  amount: string
  category: string
  notes?: string
  /** The path of a picture. */
  photo?: string
}

/** Records with the keypad, as a thumb would. */
export async function record(page: Page, { type = '支出', amount, category, notes, photo }: Entry) {
  await page.getByTitle('记一笔').click()
  const keypad = page.getByRole('dialog')
  await keypad.getByRole('button', { name: type, exact: true }).click()
  const categories = keypad.getByRole('group', { name: '分类' })
  await categories.getByRole('button', { name: category, exact: true }).click()
  for (const key of amount) await keypad.getByRole('button', { name: key, exact: true }).click()
  if (notes) await keypad.getByPlaceholder('点击填写备注').fill(notes)
  if (photo) {
    await keypad.getByTitle('上传消费小票或发票凭证').click()
    await keypad.locator('input[type=file]').setInputFiles(photo)
    await keypad.getByRole('img', { name: '凭证' }).waitFor()
  }
  if (/[+-]/.test(amount)) await keypad.getByRole('button', { name: '=', exact: true }).click()
  await keypad.getByRole('button', { name: '完成', exact: true }).click()
  await keypad.waitFor({ state: 'hidden' })
}

/** Chooses a CSV file on the card that imports bills. */
export const chooseBills = (page: Page, buffer: Buffer) =>
  page
    .getByLabel('选择或拖拽本地导出的 CSV 文件')
    .setInputFiles({ name: '账单.csv', mimeType: 'text/csv', buffer })

/** A second tab with the same login, as the browser's own "duplicate tab" makes it. */
export async function duplicateTab(page: Page, context: BrowserContext) {
  const [twin] = await Promise.all([
    context.waitForEvent('page'),
    page.evaluate(() => void window.open(location.href)),
  ])
  return twin
}
