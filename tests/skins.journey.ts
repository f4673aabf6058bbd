import { join } from 'node:path'
import type { Page } from '@playwright/test'
import Sqlite from 'better-sqlite3'
import { askServer, expect, openBook, register, signIn, test, waitForWorker } from './household'

const skinOf = (page: Page) => page.locator('html').getAttribute('data-skin')

test('a skin goes with its person to another device, into another book and through a start without a network', async ({
  page: phone,
  browser,
}) => {
  await register(phone)
  await askServer(phone, '/api/skins/cherry/apply', {})

  const tablet = await (await browser.newContext()).newPage()
  await signIn(tablet)
  await expect.poll(() => skinOf(tablet)).toBe('cherry')

  await openBook(tablet, 'JPY')
  await askServer(phone, '/api/skins/matcha/apply', {})
  await tablet.reload()
  await expect.poll(() => skinOf(tablet)).toBe('matcha')

  await waitForWorker(tablet)
  await tablet.context().setOffline(true)
  await tablet.reload()
  await expect(tablet.getByTitle('记一笔')).toBeVisible()
  expect(await skinOf(tablet)).toBe('matcha')
})

async function openGallery(page: Page) {
  await page.getByRole('button', { name: '我的', exact: true }).click()
  await page.getByRole('button', { name: '系统设置' }).first().click()
  await page.getByRole('button', { name: '个性装扮' }).click()
  return page.getByRole('dialog', { name: '个性装扮' })
}

test('a skin whose reply was lost is paid for once, worn on a second device, and theirs without a network', async ({
  page: phone,
  browser,
  server,
}) => {
  await register(phone)
  const database = new Sqlite(join(server.dataFolder, 'ledger.db'))
  database.exec(`INSERT INTO point_entries (user_id, kind, amount, reason, created_at)
    SELECT id, 'points', 600, '测试', '' FROM users`)
  database.close()

  let isLost = false
  await phone.route('**/exchange-points', async (route) => {
    if (isLost) return route.continue()
    isLost = true
    await route.fetch()
    await route.abort()
  })
  const gallery = await openGallery(phone)
  await expect(gallery.getByText('600分')).toBeVisible()
  await gallery.getByRole('button', { name: '芝士奶酪' }).click()
  await phone.getByRole('button', { name: '立即兑换并佩戴' }).click()
  await expect(phone.getByText('积分只扣一次')).toBeVisible()
  await phone.getByRole('button', { name: '我知道了' }).click()
  await phone.getByRole('button', { name: '立即兑换并佩戴' }).click()
  await expect(phone.getByText('兑换成功，已为您佩戴新装扮')).toBeVisible()
  await phone.getByRole('button', { name: '我知道了' }).click()
  await expect(gallery.getByText('270分')).toBeVisible()
  expect(await skinOf(phone)).toBe('cheese_bakery')

  const tablet = await (await browser.newContext()).newPage()
  await signIn(tablet)
  await expect.poll(() => skinOf(tablet)).toBe('cheese_bakery')
  const theirs = /芝士奶酪.*永久持有/
  await expect((await openGallery(tablet)).getByRole('button', { name: theirs })).toBeVisible()

  for (const device of [phone, tablet]) {
    await waitForWorker(device)
    await device.context().setOffline(true)
    await device.reload()
    const offline = await openGallery(device)
    await offline.getByRole('button', { name: '浅樱初雪' }).click()
    await offline.getByRole('button', { name: theirs }).click()
    expect(await skinOf(device)).toBe('cheese_bakery')
  }
})
