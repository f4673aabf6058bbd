/*
 * Covers the personal tab: the daily check-in, and the profile of each of two people who use the
 * same browser. The check-in is looked up from a second context, which shares no storage with the
 * first, so its state must come from the server. The profile test stays in one browser and goes
 * from the first person to the second and back, so it shows both that nothing leaks and that
 * nothing is lost.
 */
import type { Page } from '@playwright/test'
import { expect, fillLogin, fillRegistration, hear, record, register, signIn, test } from './household'

const openTab = (page: Page) => page.getByRole('button', { name: '我的', exact: true }).click()
/**
 * Finds the group in the definition list that contains the label and returns its value, so the
 * order of the figures does not matter.
 */
const figure = (page: Page, label: string) =>
  page.locator('dl > div').filter({ hasText: label }).getByRole('definition')

test('one checks in once a day, on whichever device', async ({ page, browser, baseURL }) => {
  await register(page)
  await openTab(page)
  await page.getByRole('button', { name: '去打卡' }).click()
  await hear(page, /获得 5 积分/)
  await expect(figure(page, '已连续打卡')).toHaveText('1')
  await expect(page.getByText('5分')).toBeVisible()
  // The button can still be pressed after the check-in, but answers with a notice.
  await page.getByRole('button', { name: '已打卡' }).click()
  await hear(page, /您今天已经完成打卡啦/)

  await record(page, { amount: '12', category: '餐饮' })
  await expect(figure(page, '记账总笔数')).toHaveText('1')

  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn(other)
  await openTab(other)
  await expect(other.getByRole('button', { name: '已打卡' })).toBeVisible()
})

test('two who share a device find nothing of each other’s profile', async ({ page }) => {
  await register(page)
  await openTab(page)
  await page.getByRole('button', { name: '138****8000', exact: true }).click()
  const profile = page.getByRole('dialog', { name: '账号设置' })
  await profile.getByRole('button', { name: '头像' }).click()
  await page.getByRole('button', { name: '赤色灵狐' }).click()
  await hear(page, /头像已更换/)
  await profile.getByRole('button', { name: '昵称' }).click()
  await page.getByRole('textbox').fill('小禾妈妈')
  await page.getByRole('button', { name: '保存' }).click()
  await hear(page, /昵称已修改/)
  await profile.getByRole('button', { name: '应急联系方式' }).click()
  await page.getByLabel('应急手机号').fill('13900139000')
  await page.getByRole('button', { name: '保存设置' }).click()
  await hear(page, /已保存/)

  // Expects the profile to be open. The second name must match exactly, since it is also the
  // beginning of the button's name in the profile.
  const signOut = async () => {
    await profile.getByRole('button', { name: '退出登录' }).click()
    await page.getByRole('button', { name: '退出', exact: true }).click()
  }
  await signOut()
  await fillRegistration(page, '13800138001')
  await openTab(page)
  await page.getByRole('button', { name: '138****8001', exact: true }).click()
  await expect(profile).toContainText('禾禾萌友')
  await expect(profile).toContainText('未设置')
  // Name, picture and emergency number of the first person, each searched for by a piece that the
  // second one's profile does not contain.
  await expect(profile).not.toContainText(/小禾妈妈|🦊|139/)

  await signOut()
  await fillLogin(page)
  await openTab(page)
  // The button that showed the masked phone number now carries the nickname, so the profile was
  // kept while somebody else was signed in.
  await page.getByRole('button', { name: '小禾妈妈' }).click()
  await expect(profile).toContainText('🦊')
  await expect(profile).toContainText('已设置 (配偶 · 139****9000)')
})
