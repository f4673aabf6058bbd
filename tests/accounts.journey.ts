/*
 * Walks through the accounts of one person on two devices, in a browser and against a server. A
 * phone transfers money and corrects a balance offline, a tablet corrects the same balance first,
 * and the phone then has to give way without its other records being held up. The steps build on
 * each other, as each expected balance follows from the amounts before it.
 */
import type { Page } from '@playwright/test'
import { expect, hear, openSyncCenter, record, register, signIn, test, waitForWorker } from './household'

const chip = (page: Page) => page.getByTitle('点击打开数据同步中心')
const openTab = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * Entries that offer 查看资料 are left out, so that a name leads to the account's own row.
 */
const row = (page: Page, name: string) =>
  page.getByRole('listitem').filter({ hasText: name, hasNotText: '查看资料' })

test('accounts are added, money moves between them offline, and a balance is set right once', async ({
  browser,
}) => {
  // Each `browser.newPage` has a context of its own, so the two share no storage, and one can go
  // offline alone.
  const [phone, tablet] = [await browser.newPage(), await browser.newPage()]
  await register(phone)
  await openTab(phone, '资产')
  await addAccount(phone, '银行卡', '招商银行', '1,000.00')
  // A debt is typed as a positive number and stands in the list as a negative one.
  await addAccount(phone, '信用卡/负债', '中信银行', '500')
  await expect(row(phone, '招商银行')).toContainText('1,000.00')
  await expect(row(phone, '中信银行')).toContainText('-500.00')
  await openTab(phone, '明细')
  // The tablet signs in only after this, so that it finds both accounts on the server.
  await expect(chip(phone)).toHaveText('已同步')
  await signIn(tablet)

  // Balances can be set right offline once the server's sums with both accounts are there.
  await waitForWorker(phone)
  await openTab(phone, '资产')
  await expect(phone.getByText('本地实时')).toBeVisible()
  await phone.context().setOffline(true)
  await phone.getByTitle('账户转账').click()
  const form = phone.getByRole('dialog', { name: '账户转账' })
  await form.getByLabel('转出账户', { exact: true }).selectOption('招商银行')
  await form.getByLabel('转入账户', { exact: true }).selectOption('中信银行')
  await form.getByLabel('转账金额').fill('500.50')
  await form.getByRole('button', { name: '保存转账' }).click()
  await phone.getByRole('button', { name: '我知道了' }).click()
  // 1,000.00 − 500.50 leaves 499.50, and −500.00 + 500.50 makes 0.50, both worked out without the
  // server.
  await expect(row(phone, '招商银行')).toContainText('499.50')
  await expect(row(phone, '中信银行')).toContainText('0.50')

  await row(phone, '招商银行').getByRole('button').click()
  const account = phone.getByRole('dialog', { name: '资产详情' })
  await expect(account).toContainText('-500.50')
  await expect(account).toContainText('招商银行 → 中信银行')

  // The phone corrects the balance that it knows, but the tablet is faster.
  await account.getByRole('button', { name: '调整余额' }).click()
  await phone.getByLabel('调整后最新余额 (CNY)').fill('600')
  await phone.getByRole('button', { name: '确认调整' }).click()
  await hear(phone, '调账和底册已保存到本机')
  await expect(account).toContainText('待同步调账')
  await openTab(tablet, '资产')
  await row(tablet, '招商银行').getByRole('button').click()
  await tablet.getByRole('button', { name: '调整余额' }).click()
  // The tablet does not know of the transfer yet. It goes from 1,000 to 1,100, a correction of
  // +100.
  await tablet.getByLabel('调整后最新余额 (CNY)').fill('1100')
  await tablet.getByRole('button', { name: '确认调整' }).click()
  await hear(tablet, '调账和底册已保存到本机')
  await tablet.getByRole('button', { name: '返回' }).click()
  await openTab(tablet, '明细')
  // The tablet's correction has to be on the server before the phone comes back, or the phone's
  // would be first.
  await expect(chip(tablet)).toHaveText('已同步')

  await phone.context().setOffline(false)
  // The phone's correction started from a balance that the server no longer has, so it does not
  // take effect and waits for the person.
  await expect(account).toContainText('未生效 · 待核对', { timeout: 30_000 })
  await phone.getByRole('button', { name: '返回' }).click()
  await openTab(tablet, '资产')
  for (const page of [phone, tablet]) {
    // The transfer does count: 1,100.00 − 500.50 is 599.50. The phone's 600 is in neither list.
    await expect(row(page, '招商银行')).toContainText('599.50', { timeout: 30_000 })
    await expect(row(page, '中信银行')).toContainText('0.50')
  }

  // That the phone has to ask about its correction keeps no record back.
  await openTab(phone, '明细')
  // The conflict is still open here, and the new record must reach the tablet all the same.
  await record(phone, { amount: '18', category: '交通', notes: '地铁' })
  await openTab(tablet, '明细')
  await expect(tablet.getByRole('listitem').filter({ hasText: '地铁' })).toBeVisible({ timeout: 30_000 })
  await (await openSyncCenter(phone)).getByRole('button', { name: '待核对冲突：1 组' }).click()
  const review = phone.getByRole('dialog', { name: '核对同步冲突' })
  await expect(review).toContainText('请采用云端后在账户页面重新明确调账')
  // Taking the cloud's side gives up the phone's correction. The balance would have to be
  // corrected anew from the account's page.
  await review.getByRole('button', { name: /以云端记录为准/ }).click()
  await review.getByRole('button', { name: '确认采用云端' }).click()
  await expect(review).toContainText('所有账目已完全对齐')
  await expect(chip(phone)).toHaveText('已同步')

  // The transfer stands in both accounts, and is one record.
  await openTab(tablet, '我的')
  const count = tablet.locator('dl > div').filter({ hasText: '记账总笔数' }).getByRole('definition')
  // The transfer and the metro ride make two. Neither the transfer's second account nor the
  // correction adds to the count.
  await expect(count).toHaveText('2')
})

/**
 * Opens the form from the assets tab, which must be showing, and closes the notice after saving,
 * so that the next step finds the page free.
 */
async function addAccount(page: Page, kind: string, bank: string, balance: string) {
  await page.getByRole('button', { name: '添加资产' }).click()
  const form = page.getByRole('dialog', { name: '添加新资产 / 账户' })
  await form.getByRole('button', { name: kind }).click()
  await form.getByRole('button', { name: bank }).click()
  await form.getByLabel('初始余额').fill(balance)
  await form.getByRole('button', { name: '确认保存资产' }).click()
  await page.getByRole('button', { name: '我知道了' }).click()
}
