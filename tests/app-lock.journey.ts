import type { BrowserContext, Page } from '@playwright/test'
import { expect, register, test } from './household'

const PIN = '246810'

/** Headless pages are never hidden: they are told so. */
const putAway = (page: Page) =>
  page.evaluate(() => {
    for (const state of ['hidden', 'visible']) {
      Object.defineProperty(document, 'visibilityState', { value: state, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }
  })

const lock = (page: Page) => page.getByRole('dialog', { name: '禾禾记账 · 本机锁定' })

/** Sets a PIN and gives its recovery code. */
async function setPin(page: Page) {
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '本机锁与隐私' }).click()
  await page.getByLabel('新 PIN（6–12 位数字）').fill(PIN)
  await page.getByLabel('再次输入新 PIN').fill(PIN)
  await page.getByRole('button', { name: '生成新的本机锁恢复码' }).click()
  const code = await page.getByText(/^([\da-f]{4}-){7}[\da-f]{4}$/).textContent()
  await page.getByText('我已把恢复码保存在应用之外').click()
  await page.getByRole('button', { name: '保存本机锁' }).click()
  await expect(page.getByRole('status').getByText('本机锁已保存')).toBeVisible()
  await page.getByRole('button', { name: '关闭' }).click()
  return code!
}

async function tryPin(page: Page, pin: string) {
  await lock(page).getByLabel('本机解锁 PIN').fill(pin)
  await lock(page).getByRole('button', { name: '解锁', exact: true }).click()
}

test('a record half typed is finished after an unlock without a network', async ({ page, context }) => {
  await register(page)
  await setPin(page)
  await page.getByRole('button', { name: '明细' }).click()
  const other = await openLocked(context)

  await page.getByTitle('记一笔').click()
  const notes = page.getByPlaceholder('点击填写备注')
  await notes.pressSequentially('火')
  await context.setOffline(true)
  await putAway(page)
  await expect(lock(page)).toBeFocused()
  await expect(page.getByTitle('记一笔')).toBeHidden()

  // Nothing behind the lock hears the keyboard, and typing means the PIN.
  for (const key of ['Escape', 'Control+n', 'Tab', 'Tab', 'Tab', 'Tab']) await page.keyboard.press(key)
  await expect(lock(page).getByLabel('本机解锁 PIN')).toBeFocused()
  await page.keyboard.type(PIN)
  await page.keyboard.press('Enter')
  await expect(lock(page)).toBeHidden()
  await expect(notes).toBeFocused()
  await page.keyboard.type('锅')
  await page.getByRole('button', { name: '6', exact: true }).click()
  await page.getByRole('button', { name: '完成', exact: true }).click()
  await expect(page.getByRole('listitem')).toContainText('火锅')
  await expect(lock(other)).toBeVisible()
})

/** Another page of the same browser, where the lock was opened. */
async function openLocked(context: BrowserContext) {
  const page = await context.newPage()
  await page.goto('/')
  await tryPin(page, PIN)
  await expect(lock(page)).toBeHidden()
  return page
}
