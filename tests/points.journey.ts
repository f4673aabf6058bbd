/*
 * Checks a streak of daily check-ins just after midnight: a missed day is made up with points,
 * then two devices check in at once. The server and both browsers run on the same fixed time, and
 * the earlier days are written straight into the database. The streak goes from 0 to 4 to 5, and
 * both devices must end with the same figures.
 */
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import Sqlite from 'better-sqlite3'
import { expect, hear, register, signIn, test } from './household'
import { clockFrom } from './server'

/**
 * In UTC this is still 16:30 on 16 January, so a date taken from UTC would be a day behind.
 */
const NOW = '2027-01-17T00:30:00+08:00'

const centre = (page: Page) => page.getByRole('dialog', { name: '签到与积分中心' })
const figure = (page: Page, label: string) => centre(page).getByText(label).locator('b')

test('half past midnight the day before is made up, and the new day has one check-in on two devices', async ({
  page,
  server,
  browser,
  baseURL,
}) => {
  await server.stop()
  await server.start(clockFrom(NOW))
  await page.clock.install({ time: NOW })
  await register(page)
  const file = new Sqlite(join(server.dataFolder, 'ledger.db'))
  // The 16th is left out on purpose. Made up, it joins these three days to a streak of 4, and
  // today's check-in makes 5.
  for (const day of [13, 14, 15]) file.exec(`INSERT INTO check_ins SELECT id, '2027-01-${day}' FROM users`)
  file.exec(`INSERT INTO point_entries (user_id, kind, amount, reason, created_at)
    SELECT id, 'points', 200, '新年礼物', '' FROM users`)
  file.close()

  await page.getByRole('button', { name: '我的', exact: true }).click()
  await page.getByRole('button', { name: '积分中心' }).click()
  await expect(figure(page, '当前可用积分')).toHaveText(/^200/)
  await expect(figure(page, '已连续打卡')).toHaveText(/^0/)
  await page.getByRole('button', { name: '2027-01-16 可补签' }).click()
  await page.getByRole('button', { name: '消耗200积分补签' }).click()
  await hear(page, /已连续打卡 4 天/)
  await expect(page.getByRole('button', { name: '2027-01-16 已打卡' })).toBeVisible()
  await expect(page.getByRole('listitem').filter({ hasText: '观看广告' })).toContainText('尚未开通')

  const other = await (await browser.newContext({ baseURL })).newPage()
  await other.clock.install({ time: NOW })
  await signIn(other)
  await other.goto('/?modal=points')
  const pages = [page, other]
  const buttons = pages.map((device) => device.getByRole('button', { name: '立即签到领积分' }))
  // Both buttons must be ready before either is pressed, or the second device might already know
  // of the first check-in and never try.
  for (const button of buttons) await expect(button).toBeEnabled()
  await Promise.all(buttons.map((button) => button.click()))
  for (const device of pages) {
    await expect(centre(device).getByText('今日已打卡 ✓')).toBeDisabled()
    await expect(figure(device, '已连续打卡')).toHaveText(/^5/)
    // Making up the day took the balance from 200 to 0, so what stands here was earned afterwards.
    // Both devices must show it alike.
    await expect(figure(device, '当前可用积分')).toHaveText(/^7/)
  }
})
