/*
 * Covers two ways of having more than one book or person: two people who share a book and settle
 * the month, and one person who moves between two books. In the first test each person has a phone
 * of their own, and what one does has to show up on the other. The sums follow from the records
 * made on the way, so a changed amount changes the debts checked after it. In the second, both
 * books must be there without a network.
 */
import type { Browser, Page } from '@playwright/test'
import { expect, fetchNews, hear, record, register, test } from './household'

test.use({ serviceWorkers: 'block' })

const chip = (page: Page) => page.getByTitle('点击打开数据同步中心')
const family = (page: Page) => page.getByRole('dialog', { name: '家庭协同账本' })

/**
 * Gives each person a context of their own, so that the two logins do not replace each other.
 */
async function openPhone(browser: Browser, phone: string) {
  const page = await (await browser.newContext({ serviceWorkers: 'block' })).newPage()
  await register(page, phone)
  return page
}

async function openFamily(page: Page) {
  await page.getByTitle('查看家庭协同账本与 AA 对账').click()
  return family(page)
}

test('a code brings two people into one book, and the month is settled once though the answer is lost', async ({
  browser,
}) => {
  test.setTimeout(240_000)
  const ming = await openPhone(browser, '13800138000')
  await record(ming, { amount: '300', category: '餐饮', notes: '年夜饭' })
  // The record has to be on the server before someone joins, because the debt is worked out from
  // it.
  await expect(chip(ming)).toHaveText('已同步')
  await ming.getByRole('button', { name: '更多' }).click()
  await ming.getByRole('button', { name: '家庭账单' }).click()
  await family(ming).getByRole('button', { name: '+ 邀请家人' }).click()
  const code = await ming.getByText(/^FAM-/).first().innerText()
  await ming.getByRole('button', { name: '关闭' }).click()
  await family(ming).getByRole('button', { name: '返回' }).click()

  const lin = await openPhone(browser, '13800138001')
  await lin.getByRole('button', { name: '我的', exact: true }).click()
  await lin.getByRole('button', { name: '我的账本' }).click()
  await lin.getByRole('button', { name: '口令加入' }).click()
  // The code is typed in small letters and with spaces around it, as people do, and must be
  // accepted.
  await lin.getByPlaceholder('如: FAM-8K9P2W').fill(` ${code.toLowerCase()} `)
  await lin.getByRole('button', { name: '立即加入' }).click()
  await hear(lin, '已加入')
  // Half of the 300 that the other one paid.
  await expect(family(lin)).toContainText('应付 ¥150.00')
  await family(lin).getByRole('button', { name: '返回' }).click()
  await lin.getByRole('button', { name: '明细', exact: true }).click()
  await expect(lin.getByRole('listitem')).toContainText('年夜饭')
  await record(lin, { amount: '100', category: '水果', notes: '橘子' })
  await expect(chip(lin)).toHaveText('已同步')
  const oranges = ming.getByRole('listitem').filter({ hasText: '橘子' })
  await fetchNews(ming, oranges)
  await expect(oranges).toContainText('尾号8001')

  // The server settles it, and nobody hears so.
  await openFamily(lin)
  // Now 400 were spent in all, 200 each. This person has paid 100 and so owes the other 100.
  await expect(family(lin)).toContainText('应付 ¥100.00')
  // The request does reach the server, and then the answer is dropped. Aborting at once would test
  // a settlement that never took place.
  await lin.route('**/settle', async (route) => {
    await route.fetch()
    await route.abort()
  })
  await family(lin).getByRole('button', { name: '一键结清' }).click()
  await lin.getByRole('button', { name: '确认结清' }).click()
  await expect(lin.getByRole('dialog', { name: '结清失败' })).toContainText('网络连接异常')
  await lin.getByRole('button', { name: '我知道了' }).click()
  // The page reported a failure, yet it has to learn the true state from the server. Otherwise the
  // same debt could be paid twice.
  await expect(family(lin)).toContainText('已平账')
  await expect(family(lin)).toContainText('首次结清后，本月一直由尾号8000和尾号8001平摊')
  await expect(lin.getByRole('button', { name: '确认结清' })).toBeHidden()

  // It is in the ledger of both once, and whoever deletes it owes again.
  const paid = ming.getByRole('listitem').filter({ hasText: '家庭AA对账结清' })
  await fetchNews(ming, paid)
  // One entry, although the phone that settled was told that it had failed.
  await expect(paid).toHaveCount(1)
  await expect(paid).toContainText('100.00')
  await paid.getByTitle('删除该笔记账').click()
  await ming.getByRole('button', { name: '确认删除' }).click()
  await hear(ming, '已安全删除')
  // The first phone deletes the settlement, and the second has to hear of it without a press,
  // which is why it gets more time.
  await expect(family(lin)).toContainText('应付 ¥100.00', { timeout: 20_000 })
})

test('from the home page one goes from book to book, also without a network', async ({ page }) => {
  await register(page)
  await record(page, { amount: '68', category: '餐饮', notes: '火锅' })
  await page.getByRole('button', { name: '我的', exact: true }).click()
  await page.getByRole('button', { name: '系统设置' }).first().click()
  // The switch puts the button for changing books into the heading of the home page, which is used
  // below.
  await page.getByRole('switch', { name: '分账本快捷入口' }).click()
  await page.getByRole('button', { name: '返回' }).click()
  await page.getByRole('button', { name: '明细', exact: true }).click()

  await page.getByRole('heading', { name: '我的账本' }).getByRole('button').click()
  const books = page.getByRole('dialog', { name: '我的账本' })
  await books.getByRole('button', { name: '+ 新建' }).click()
  await page.getByPlaceholder('如: 旅行账本').fill('装修账本')
  await page.getByRole('button', { name: '立即创建' }).click()
  await hear(page, '已创建新账本「装修账本」')
  await expect(books.getByRole('button', { name: /装修账本/ })).toContainText('共 0 笔明细')

  await books.getByRole('button', { name: /装修账本/ }).click()
  await hear(page, '已切换本机账本')
  await expect(page.getByRole('heading', { name: '装修账本' })).toBeVisible()
  // The records of the other book must not shine through after the change.
  await expect(page.getByText('火锅')).toBeHidden()
  await record(page, { amount: '2000', category: '购物', notes: '瓷砖' })
  // From here on the books can come from the device alone. Both were used while there was a
  // network.
  await page.context().setOffline(true)
  await page.getByTitle('切换账本').click()
  await books.getByRole('button', { name: /我的账本/ }).click()
  await hear(page, '已切换本机账本')
  await expect(page.getByText('火锅')).toBeVisible()
  await expect(page.getByText('瓷砖')).toBeHidden()
})
