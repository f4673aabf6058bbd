/*
 * Follows the settings through a browser: their pages, the clearing of a book across two devices,
 * and the move to another server. The tests share one helper that opens the settings and returns
 * their dialog. They judge by what the pages show, and the move also looks at the requests that
 * leave the page.
 */
import type { Page } from '@playwright/test'
import {
  expect,
  fillRegistration,
  hear,
  PASSWORD,
  record,
  register,
  signIn,
  signInAgain,
  test,
  waitForWorker,
} from './household'
import { emptyDataFolder, startServer } from './server'

const PAGES = [
  '账号设置',
  '类别设置',
  '标签设置',
  '收支账户',
  '日历设置',
  '每月开始于',
  '默认记账类型',
  '声音与触感',
  '定时提醒',
  '银行账单核对',
  '导出数据',
  '数据恢复',
  '数据迁移',
  '四端服务器连接配置',
  '云端互通',
  '清空所有记账流水',
  '定时记账',
  '桌面小部件',
  '模板记账「小组件」',
  '系统权限',
  '清除缓存',
  '邀请好友',
]

test('every page of the settings opens, and back leaves it', async ({ page }) => {
  await register(page)
  const settings = await openSettings(page)
  for (const name of PAGES) {
    await settings.getByRole('button', { name }).click()
    // The settings stay open beneath the chosen page, so there are two dialogs, and going back
    // must close just one.
    await expect(page.getByRole('dialog')).toHaveCount(2)
    await page.goBack()
    await expect(page.getByRole('dialog')).toHaveCount(1)
  }
})

test('a book is cleared on every device, but for what one of them has yet to send', async ({ browser }) => {
  const [phone, tablet] = [await browser.newPage(), await browser.newPage()]
  await register(phone)
  await record(phone, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(phone.getByTitle('点击打开数据同步中心')).toHaveText('已同步')
  await signIn(tablet)
  await expect(tablet.getByRole('listitem')).toContainText('火锅')
  // The tablet has to hold the first bill and have its worker before it goes offline. Its own bill
  // then waits on the device while the phone clears the book.
  await waitForWorker(tablet)
  await tablet.context().setOffline(true)
  await record(tablet, { amount: '12', category: '交通', notes: '地铁' })

  const settings = await openSettings(phone)
  await settings.getByRole('button', { name: '清空所有记账流水' }).click()
  const dialog = phone.getByRole('dialog', { name: '清空记账流水' })
  await dialog.getByLabel('登录密码').fill('猜一猜')
  await dialog.getByRole('button', { name: '确认清空' }).click()
  await expect(dialog.getByRole('alert')).toContainText('密码验证失败')
  await dialog.getByLabel('登录密码').fill(PASSWORD)
  await dialog.getByRole('button', { name: '确认清空' }).click()
  await hear(phone, '记账流水已清空')
  await phone.getByRole('button', { name: '返回' }).click()
  await phone.getByRole('button', { name: '明细', exact: true }).click()
  await expect(phone.getByRole('listitem')).toHaveCount(0)

  await tablet.context().setOffline(false)
  // The tablet loses the cleared bill and keeps its own, which then reaches the phone: from 2 to 1
  // here, from 0 to 1 there.
  await expect(tablet.getByRole('listitem')).toHaveCount(1, { timeout: 30_000 })
  await expect(phone.getByRole('listitem')).toHaveText(/地铁/, { timeout: 30_000 })
})

test('the page goes over to another server of the household, and takes no login with it', async ({
  page,
  server,
}) => {
  const folder = emptyDataFolder()
  const other = await startServer(folder.path)
  // Each server must be told the address of the other, which is known only once that one has run.
  // Both therefore start a second time, and a restart keeps the port.
  await other.stop()
  await other.start({ HEHE_ORIGINS: server.address })
  await server.stop()
  await server.start({ HEHE_ORIGINS: other.address })

  await register(page)
  await record(page, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(page.getByTitle('点击打开数据同步中心')).toHaveText('已同步')
  const sent: (string | undefined)[] = []
  page.on('request', (request) => {
    if (request.url().startsWith(other.address)) sent.push(request.headers().authorization)
  })

  const settings = await openSettings(page)
  await settings.getByRole('button', { name: '四端服务器连接配置' }).click()
  await page.getByLabel('自定义云端服务器地址').fill(`${other.address}/`)
  // Listening begins before the click, or a quick reload could be missed.
  const reloaded = page.waitForEvent('load')
  await page.getByRole('button', { name: '测试并保存' }).click()
  await expect(page.getByRole('status').filter({ hasText: '连接成功' })).toBeVisible()
  await reloaded

  const chip = page.getByTitle('点击打开数据同步中心')
  await expect(chip).toHaveText('本机可记账 · 云连接需登录')
  await expect(page.getByRole('listitem')).toContainText('火锅')
  // Requests without a login are in the list as undefined, and the filter drops them. The check
  // comes before the new login below, whose requests may carry one.
  expect(sent.filter(Boolean)).toEqual([])
  await signInAgain(page)
  await fillRegistration(page, '13900139000')
  await expect(chip).toHaveText('已同步')
  // The account is new on the other server, so the bill that was still shown before the login must
  // be gone.
  await expect(page.getByRole('listitem')).toHaveCount(0)
  await other.stop()
  folder.remove()
})

async function openSettings(page: Page) {
  await page.getByRole('button', { name: '我的', exact: true }).click()
  await page.getByRole('button', { name: '系统设置' }).first().click()
  return page.getByRole('dialog', { name: '设置', exact: true })
}
