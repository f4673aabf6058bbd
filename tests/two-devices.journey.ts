/*
 * Plays two devices of one person against each other and checks that they end with the same ledger
 * after conflicts, cut lines, lost answers and a stopped server. Most tests start from a phone and
 * a tablet that already share one record, then disturb the connection and wait for the sync chip
 * to settle. The order matters: a device has to report that it is in step before the other one
 * signs in or goes on.
 */
import type { Browser, Page } from '@playwright/test'
import { expect, fetchNews, openSyncCenter, record, register, signIn, test, waitForWorker } from './household'

const chip = (page: Page) => page.getByTitle('点击打开数据同步中心')

/** A phone with one record, and a tablet on which the same person has just signed in. */
async function openTwoDevices(browser: Browser) {
  const contexts = [await browser.newContext(), await browser.newContext()] as const
  const [phone, tablet] = [await contexts[0].newPage(), await contexts[1].newPage()]
  await register(phone)
  await record(phone, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(chip(phone)).toHaveText('已同步')
  await signIn(tablet)
  await expect(tablet.getByRole('listitem')).toContainText('火锅')
  return { phone, tablet }
}

/**
 * Finds the record by the button that bears its note, so `from` must be the whole present text. It
 * returns when the editor has closed, not when the change has reached the server.
 */
async function rename(page: Page, from: string, to: string) {
  await page.getByRole('button', { name: from, exact: true }).click()
  const editor = page.getByRole('dialog', { name: '修改账单流水' })
  await editor.getByLabel('备注').fill(to)
  await editor.getByRole('button', { name: '保存修改' }).click()
  await expect(editor).toBeHidden()
}

test('two devices change the same record, and a person decides which change stays', async ({ browser }) => {
  const { phone, tablet } = await openTwoDevices(browser)
  await waitForWorker(tablet)
  await tablet.context().setOffline(true)
  await rename(tablet, '火锅', '火锅和奶茶')
  // The phone's change reaches the server while the tablet is offline. The tablet's own change
  // therefore still rests on the old note 火锅 when it comes back, and that makes the conflict.
  await rename(phone, '火锅', '和爸妈吃火锅')
  await expect(chip(phone)).toHaveText('已同步')
  await tablet.context().setOffline(false)
  await expect(chip(tablet)).toHaveText('1组待核对', { timeout: 20_000 })

  await (await openSyncCenter(tablet)).getByRole('button', { name: '待核对冲突' }).click()
  const review = tablet.getByRole('dialog', { name: '核对同步冲突' })
  for (const notes of ['火锅和奶茶', '和爸妈吃火锅']) {
    await expect(review.getByRole('definition').getByText(notes, { exact: true })).toBeVisible()
  }
  await review.getByRole('button', { name: /以本地修改为准/ }).click()
  // The ledger moves on while the person is still deciding. The decision must go through all the
  // same, although the server now holds a newer record than when the dialog was opened.
  await record(phone, { amount: '18', category: '交通', notes: '地铁' })
  await expect(chip(phone)).toHaveText('已同步')
  await review.getByRole('button', { name: '确认重新提交本地' }).click()
  await expect(review).toContainText('所有账目已完全对齐')
  await review.getByRole('button', { name: '关闭', exact: true }).click()
  await tablet.getByRole('button', { name: '关闭同步中心' }).click()
  await expect(chip(tablet)).toHaveText('已同步')
  await fetchNews(phone, phone.getByRole('listitem').filter({ hasText: '火锅和奶茶' }))
})

test('a new device never says that the ledger is empty, also when the line is cut', async ({ browser }) => {
  const phone = await (await browser.newContext()).newPage()
  await register(phone)
  await record(phone, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(chip(phone)).toHaveText('已同步')

  // Behind the worker, nobody could cut the line here.
  const tablet = await (await browser.newContext({ serviceWorkers: 'block' })).newPage()
  let isCut = true
  // The handler reads isCut for each request, so setting it to false later mends the line without
  // removing the route.
  await tablet.route(/\/api\/(sync|transactions)\//, (route) => (isCut ? route.abort() : route.continue()))
  await signIn(tablet)
  await expect(tablet.getByText('还没有取回您的账本')).toBeVisible()
  await record(tablet, { amount: '25', category: '购物', notes: '新手机贴膜' })
  await expect(tablet.getByRole('listitem')).toContainText('-25.00')
  const spent = tablet.getByRole('definition').last()
  // The tablet knows its own 25.00 but not what else is in the ledger. A total would be wrong, so
  // a dash has to stand there until the rest arrives: 68 + 25 = 93.00.
  await expect(spent).toHaveText('—')

  isCut = false
  await tablet.getByRole('button', { name: '重试' }).click()
  await expect(tablet.getByRole('listitem')).toHaveCount(2)
  await expect(spent).toHaveText('93.00')
})

test('a record whose answer is lost on the way back is booked once', async ({ browser }) => {
  // Behind the worker, nobody could cut the line here.
  const page = await (await browser.newContext({ serviceWorkers: 'block' })).newPage()
  await register(page)
  let isCut = false
  await page.route('**/api/sync/batch-push', async (route) => {
    if (isCut) return route.continue()
    // Set before the fetch, so that a retry passes through even if it comes while the first
    // request is still under way.
    isCut = true
    // The server receives and answers the push, then the abort hides that answer from the page.
    // The page must send again, and the server must not book the record twice.
    await route.fetch()
    await route.abort()
  })
  await record(page, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(chip(page)).toHaveText('已同步', { timeout: 30_000 })
  await page.reload()
  await expect(page.getByRole('listitem')).toHaveCount(1)
  // Without this check the test would also pass if no push had ever been intercepted.
  expect(isCut).toBe(true)
})

test('what one device records stands on the other, also when the server was down for a while', async ({
  browser,
  server,
}) => {
  const { phone, tablet } = await openTwoDevices(browser)
  await record(phone, { amount: '18', category: '交通', notes: '地铁' })
  await expect(tablet.getByRole('listitem').filter({ hasText: '地铁' })).toBeVisible({ timeout: 20_000 })

  await server.stop()
  await record(phone, { amount: '25', category: '购物', notes: '纸巾' })
  await record(tablet, { amount: '9', category: '水果', notes: '橘子' })
  await server.start()
  for (const page of [phone, tablet]) {
    const day = page.getByRole('list', { name: '账单明细' })
    // 68 and 18 were there before the stop, 25 and 9 were booked on either side during it: 120.00
    // in four records. Both devices must reach that sum without a reload.
    await expect(day).toContainText('支出: 120.00', { timeout: 60_000 })
    await expect(chip(page)).toHaveText('已同步', { timeout: 20_000 })
    await page.reload()
    await expect(page.getByRole('listitem')).toHaveCount(4)
    await expect(day).toContainText('支出: 120.00')
  }
})

test('a receipt photo is on the other device within a minute', async ({ browser }) => {
  const { phone, tablet } = await openTwoDevices(browser)
  await record(phone, { amount: '9', category: '购物', notes: '台灯', photo: 'public/logo.png' })

  const lamp = tablet.getByRole('button', { name: '台灯', exact: true })
  await fetchNews(tablet, lamp)
  await lamp.click()
  const receipts = tablet.getByRole('dialog', { name: '消费凭证与小票' })
  await expect(async () => {
    await tablet.getByTitle('管理已保存的凭证').click()
    const photo = receipts.locator('img[alt=凭证图片]')
    // Either the photo or the placeholder must show before isVisible is asked, since that call
    // does not wait.
    await photo.or(receipts.getByText('凭证待读取')).waitFor()
    const isThere = await photo.isVisible()
    // The dialog is closed before the check can fail. Otherwise the next try of toPass would find
    // it still open over the button that it has to click.
    await receipts.getByRole('button', { name: '完成 (1 张凭证)' }).click()
    expect(isThere).toBe(true)
  }).toPass({ timeout: 60_000 })
})
