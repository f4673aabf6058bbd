/*
 * Plays through a change of rights that a member can't hear of, with three people in separate
 * browser contexts. The owner, ming, has a book, an operator makes lin a member of it, and lin
 * records in it until she goes offline. Meanwhile the right to add is withdrawn, so her next
 * record is held for review once she reconnects. After that the app knows her rights and refuses
 * new records itself, even without a network.
 */
import type { Browser, Page } from '@playwright/test'
import { expect, openSyncCenter, record, register, test, waitForWorker } from './household'
import { makeOperator } from './server'

const PASSWORD = 'right horse'
const MAY_NOT_ADD = '没有在这个账本记账的权限'

const chip = (page: Page) => page.getByTitle('点击打开数据同步中心')
/**
 * Separate contexts keep the sessions apart, and setOffline on one of them leaves the others
 * connected.
 */
const newPage = async (browser: Browser) => (await browser.newContext()).newPage()

/** Signs an operator in, who sees everything in clear. */
async function openConsole(page: Page, link: string) {
  await page.goto(link)
  await page.getByLabel('管理邮箱 / 账号').fill('guanjia')
  await page.getByLabel('登录密码').fill(PASSWORD)
  await page.getByRole('button', { name: '安全登入' }).click()
  await page.getByRole('button', { name: '2FA 解锁' }).click()
  await page.getByLabel('输入您的登录密码').fill(PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: '我已安全备份恢复码，进入明文大盘' }).click()
}

/** Chooses a member, or somebody who is to be one, and gives the dialog with what they may do. */
async function choose(page: Page, name: string) {
  // The same button serves for a new member and for changing an existing one. The caller adjusts
  // the rights in the dialog returned and then calls save.
  await page.getByRole('button', { name: '+ 指派账本协作者' }).click()
  const dialog = page.getByRole('dialog', { name: '指派协作者至【尾号8000的账本】' })
  await dialog.getByLabel('选择协同用户').selectOption(name)
  return dialog
}

async function save(page: Page) {
  await page.getByRole('button', { name: '保存权限授权' }).click()
  await expect(page.getByText('协作者权限配置成功！')).toBeVisible()
  await page.getByRole('button', { name: '我知道了' }).click()
}

test('the right to add is taken away while that person is offline', async ({ browser, page, server }) => {
  // Three people and a wait for synchronising may take longer than the usual limit.
  test.setTimeout(120_000)
  const [ming, lin] = [await newPage(browser), await newPage(browser)]
  await register(ming)
  await register(lin, '13800138001')

  await page.setViewportSize({ width: 1280, height: 800 })
  await openConsole(page, makeOperator(server, 'guanjia', PASSWORD))
  await page.getByRole('navigation', { name: '后台' }).getByRole('button', { name: '用户管理' }).click()
  await page.getByRole('button', { name: '账本多人协同', exact: false }).first().click()
  await expect(page.getByText('请先在上方选择一个账本')).toBeVisible()
  await page.getByTitle('点击切换当前监控账本').click()
  await page.getByRole('button', { name: /尾号8000的账本/ }).click()
  await choose(page, '13800138001')
  await save(page)
  const row = page
    .getByRole('table', { name: '账本协作者' })
    .getByRole('row')
    .filter({ hasText: '13800138001' })
  // The first of the four flags is the right to add. It is the one that changes from allowed to
  // forbidden further down.
  await expect(row).toHaveText(/editor.*允许.*允许.*禁止.*允许/)

  // Her page was open before she became a member, so it is loaded again to find the shared book.
  await lin.reload()
  await lin.getByRole('button', { name: '我的', exact: true }).click()
  await lin.getByRole('button', { name: '我的账本' }).click()
  await lin.getByRole('button', { name: /尾号8000的账本/ }).click()
  await lin.getByRole('button', { name: '明细', exact: true }).click()
  await record(lin, { amount: '30', category: '交通', notes: '车票' })
  await expect(chip(lin)).toHaveText('已同步')
  // The service worker has to be ready before the network goes.
  await waitForWorker(lin)
  await lin.context().setOffline(true)

  const dialog = await choose(page, '13800138001')
  // Reopened for an existing member, the dialog must start from the rights she has. The next click
  // would otherwise switch the wrong way or save others along with it.
  await expect(dialog.getByLabel('允许删除记账流水')).not.toBeChecked()
  await dialog.getByText('允许新增记账流水').click()
  await save(page)
  await expect(row).toHaveText(/editor.*禁止.*允许.*禁止.*允许/)

  // Nobody could tell her, so what she records now is for somebody to decide.
  await record(lin, { amount: '8', category: '餐饮', notes: '豆浆' })
  // She recorded this under rights that no longer hold. Reconnecting sends it, and it must end up
  // waiting for a decision, neither booked as usual nor lost.
  await lin.context().setOffline(false)
  await expect(chip(lin)).toHaveText('1组待核对', { timeout: 20_000 })

  // From then on she reads it before anything is stored, also without a network.
  await lin.context().setOffline(true)
  await lin.getByTitle('记一笔').click()
  const keypad = lin.getByRole('dialog', { name: '记一笔' })
  await expect(keypad).toContainText(MAY_NOT_ADD)
  // The keypad still takes digits despite the message. Pressing done brings up a notice instead of
  // storing the amount, and the list must show no 9.00 afterwards.
  await keypad.getByRole('button', { name: '9', exact: true }).click()
  await keypad.getByRole('button', { name: '完成', exact: true }).click()
  await lin.getByRole('button', { name: '我知道了' }).click()
  await keypad.getByRole('button', { name: '取消' }).click()
  await expect(lin.getByRole('listitem').filter({ hasText: '9.00' })).toHaveCount(0)
  // The refused entry must not have displaced the earlier one, which is still waiting for its
  // decision.
  const centre = await openSyncCenter(lin)
  await expect(centre).toContainText('待核对')
})
