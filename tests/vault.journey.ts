/*
 * Checks when the private vault opens, locks and changes its PIN, on one device and across two.
 * The helpers choose a first PIN, type digits on the keypad and make the page believe that it was
 * out of sight for an exact time. Each test registers, goes to the assets tab and sets the PIN
 * 1234 before it tries the lock. The vault counts as open when its dialog is visible.
 */
import type { Page, Route } from '@playwright/test'
import { expect, hear, PASSWORD, register, signIn, test } from './household'

const card = (page: Page) => page.getByRole('button', { name: /投资私密金库/ })
const keypad = (page: Page) => page.getByRole('dialog', { name: /密码|安全验证/ })
const vault = (page: Page) => page.getByRole('dialog', { name: '投资资产私密中心' })
const openAssets = (page: Page) => page.getByRole('button', { name: '资产', exact: true }).click()

/**
 * Waits for the prompt before the first digit, so that no digit lands in the step before. Nothing
 * is pressed after the last one: the keypad goes on by itself when the PIN is complete.
 */
async function type(page: Page, pin: string, prompt: string) {
  await expect(keypad(page).getByText(prompt, { exact: true })).toBeVisible()
  for (const digit of pin) await keypad(page).getByRole('button', { name: digit, exact: true }).click()
}

async function chooseFirstPin(page: Page, pin: string) {
  await card(page).click()
  await type(page, pin, '请设置 4 位金库独立密码')
  await type(page, pin, '请再次输入以确认密码')
  await expect(vault(page)).toBeVisible()
}

/** Puts the page out of sight for a while, or back into it. */
const show = (page: Page, isShown: boolean) =>
  page.evaluate((hidden) => {
    // The property on the document itself hides the built-in getter. It has to be configurable, or
    // the second call, with the other value, would throw.
    Object.defineProperty(document, 'hidden', { configurable: true, value: hidden })
    document.dispatchEvent(new Event('visibilitychange'))
  }, !isShown)

/** To the second, however long the browser takes for it. */
async function hideFor(page: Page, seconds: number) {
  // The clock can be paused at a later moment but not at a past one, so ten seconds are left for a
  // slow machine. They pass while the page is still shown and do not count as hidden time.
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 10_000)
  await show(page, false)
  await page.clock.fastForward(seconds * 1000)
  await show(page, true)
  await page.clock.resume()
}

test('the vault stays open for 179 s out of sight, and is locked after 181', async ({ page }) => {
  // Must come before the application loads, so that its dates and timers run on the controlled
  // clock from the start.
  await page.clock.install()
  await register(page)
  await openAssets(page)
  await chooseFirstPin(page, '1234')

  await hideFor(page, 179)
  await expect(vault(page)).toBeVisible()
  await page.getByRole('button', { name: '金库设置' }).click()
  await page.getByRole('button', { name: '修改 4 位金库独立密码' }).click()
  await type(page, '0000', '请输入原 4 位金库独立密码')
  await expect(keypad(page).getByText('原密码错误，请重试')).toBeVisible()
  // A wrong old PIN is an error in the keypad, not a reason to lock. The vault must still be there
  // 600 ms later.
  await page.clock.fastForward(600)
  await expect(vault(page)).toBeAttached()

  await hideFor(page, 181)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await card(page).click()
  await type(page, '1234', '输入 4 位金库独立密码解锁')
  await expect(vault(page)).toBeVisible()
  await page.getByRole('button', { name: '上锁' }).click()
  await hear(page, '私密金库已锁定')
})

test('a new phone asks for the PIN, however late the server tells of it, and a forgotten one is replaced', async ({
  page,
  browser,
  server,
}) => {
  await register(page)
  await openAssets(page)
  await chooseFirstPin(page, '1234')

  const context = await browser.newContext({ baseURL: server.address })
  const phone = await context.newPage()
  await signIn(phone)
  const held: Route[] = []
  // The requests are kept without an answer until the test lets them go. Meanwhile the phone can't
  // know whether a PIN exists, and must not offer to choose a first one.
  await phone.route('**/vault/status*', (route) => void held.push(route))
  await openAssets(phone)
  await card(phone).click()
  await expect(phone.getByText('正在连接…')).toBeVisible()
  await expect(keypad(phone)).toBeHidden()
  await Promise.all(held.map((route) => route.continue()))

  await expect(keypad(phone)).toContainText('输入 4 位金库独立密码解锁')
  await keypad(phone).getByRole('button', { name: '忘记独立密码？' }).click()
  await keypad(phone).getByPlaceholder('请输入当前账号登录密码').fill(PASSWORD)
  await keypad(phone).getByRole('button', { name: '下一步' }).click()
  await type(phone, '5678', '请输入新 4 位金库独立密码')
  await type(phone, '5678', '请再次输入以确认新密码')
  await expect(vault(phone)).toBeVisible()
  await context.close()

  // The new PIN has locked the first device, too. It hears of that when it opens the vault again.
  await page.getByRole('button', { name: '资产管家' }).click()
  await card(page).click()
  await expect(page.getByText('已安全锁定')).toBeVisible()
  await expect(vault(page)).toBeHidden()
  // The first tap ended with the lock, the second one asks for a PIN. It is the new one, 5678,
  // that opens the vault here.
  await card(page).click()
  await type(page, '5678', '输入 4 位金库独立密码解锁')
  await expect(vault(page)).toBeVisible()
})

test('a passkey opens the vault until there is a new PIN', async ({ page, context }) => {
  const browser = await context.newCDPSession(page)
  await browser.send('WebAuthn.enable')
  // This authenticator lives in the browser and confirms presence and identity by itself, so the
  // passkey steps need no finger and no system dialog.
  await browser.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  })
  await register(page)
  await openAssets(page)
  await chooseFirstPin(page, '1234')

  const passkey = page.getByRole('switch', { name: '注册并启用生物识别解锁' })
  await page.getByRole('button', { name: '金库设置' }).click()
  await expect(passkey).not.toBeChecked()
  await passkey.click()
  await expect(passkey).toBeChecked()
  await expect(page.getByText('已注册；由服务器验证签名后解锁')).toBeVisible()
  await page.getByRole('button', { name: '完成设置' }).click()

  await page.getByRole('button', { name: '上锁' }).click()
  await hear(page, '私密金库已锁定')
  await page.getByRole('button', { name: '指纹快速解锁' }).click()
  await expect(vault(page)).toBeVisible()

  await page.getByRole('button', { name: '金库设置' }).click()
  await page.getByRole('button', { name: '修改 4 位金库独立密码' }).click()
  await type(page, '1234', '请输入原 4 位金库独立密码')
  await type(page, '5678', '请输入新 4 位金库独立密码')
  await type(page, '5678', '请再次确认新密码')
  await hear(page, '金库密码已成功更新！')
  await page.getByRole('button', { name: '金库设置' }).click()
  // The passkey was registered under the old PIN. Changing the PIN switches it off, and it has to
  // be registered again.
  await expect(passkey).not.toBeChecked()
  await expect(page.getByText('开启时需注册当前设备的安全凭据')).toBeVisible()
})
