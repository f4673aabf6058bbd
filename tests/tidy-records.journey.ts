/*
 * Drives the ledger through the browser to check three ways of tidying it: deleting and restoring
 * a transfer, merging one category into another, and exporting records to a CSV file that the
 * import then recognises. The helpers find the rows, switch tabs and open a row of the settings.
 * Every test registers first and works on what it has booked itself, so none depends on another.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { chooseBills, expect, hear, record, register, signIn, test } from './household'

const confirm = (page: Page) => page.getByRole('button', { name: '我知道了' }).click()

const records = (page: Page) => page.getByRole('list', { name: '账单明细' }).getByRole('listitem')

const openTab = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

async function openFromSettings(page: Page, row: string) {
  await openTab(page, '我的')
  await page.getByRole('button', { name: '系统设置' }).first().click()
  await page.getByRole('dialog', { name: '设置', exact: true }).getByRole('button', { name: row }).click()
}

test('a deleted transfer is one line in the recycle bin, and comes back with both accounts', async ({
  page,
}) => {
  await register(page)
  await openTab(page, '资产')
  await page.getByTitle('账户转账').click()
  const form = page.getByRole('dialog', { name: '账户转账' })
  await form.getByLabel('转出账户', { exact: true }).selectOption('微信')
  await form.getByLabel('转入账户', { exact: true }).selectOption('现金')
  await form.getByLabel('转账金额').fill('500.50')
  await form.getByRole('button', { name: '保存转账' }).click()
  await confirm(page)
  await openTab(page, '明细')
  // A transfer is booked as two rows, one for each account. Deleting the first must take the other
  // along, so the count goes from 2 to 0, not to 1.
  await expect(records(page)).toHaveCount(2)
  await records(page).first().getByTitle('删除该笔记账').click()
  await page.getByRole('button', { name: '确认删除' }).click()
  await hear(page, '已安全删除')
  await expect(records(page)).toHaveCount(0)

  // At once: the server may not know of the deletion yet.
  await openFromSettings(page, '数据恢复')
  const bin = page.getByRole('dialog', { name: '数据恢复 (回收站)' })
  await expect(bin.getByRole('listitem')).toHaveText(/转账¥500\.50微信 → 现金/)
  await bin.getByRole('button', { name: '恢复此笔' }).click()
  await hear(page, '账户转账 ¥500.50')
  await expect(bin).toContainText('近 30 天无删除流水')

  // Loading the page afresh shows that the restored rows were stored, not just drawn again.
  await page.goto('/')
  await expect(records(page)).toHaveCount(2)
  await openTab(page, '资产')
  await expect(page.getByRole('listitem').filter({ hasText: '现金' })).toContainText('500.50')
})

test('two categories become one, also on the other device', async ({ browser }) => {
  // browser.newPage() gives each page a context of its own, so the two share no storage and can
  // meet through the server alone.
  const [phone, tablet] = [await browser.newPage(), await browser.newPage()]
  await register(phone)
  await record(phone, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(phone.getByTitle('点击打开数据同步中心')).toHaveText('已同步')
  await signIn(tablet)
  await expect(records(tablet)).toContainText(['餐饮'])

  // Not sent yet when the others move.
  await record(phone, { amount: '9', category: '餐饮', notes: '豆浆' })
  await openFromSettings(phone, '数据迁移')
  for (const [field, category] of [
    ['源分类', '餐饮'],
    ['目标分类', '零食'],
  ] as const) {
    await phone.getByRole('region', { name: field }).getByRole('button').click()
    await phone.getByRole('dialog', { name: '选择' }).getByRole('button', { name: category }).click()
  }
  await phone.getByRole('button', { name: '开始执行数据平移' }).click()
  await phone.getByRole('button', { name: '确定' }).click()
  await expect(phone.getByRole('dialog', { name: '迁移完成' })).toContainText('已平移 2 笔流水')
  await confirm(phone)
  await phone.goto('/')
  for (const page of [phone, tablet]) {
    // The array wants both rows, the newer one first. Nothing reloads the tablet here, hence the
    // longer wait.
    await expect(records(page)).toContainText([/豆浆.*零食/, /火锅.*零食/], { timeout: 20_000 })
  }
})

test('a month goes into a spreadsheet, and the import knows it again', async ({ page }) => {
  await register(page)
  // A spreadsheet would take a note that begins with = for a formula. The export must put an
  // apostrophe before it.
  await record(page, { amount: '68', category: '餐饮', notes: '=火锅' })
  await openTab(page, '我的')
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: '导出数据' }).click()
  await page.getByRole('button', { name: '导出', exact: true }).click()
  const file = await readFile(await (await download).path())
  await expect(page.getByRole('dialog', { name: '导出成功' })).toContainText('共 1 笔记录')
  // The dot matches no line break, so the pattern allows a byte order mark, one header and exactly
  // one row, each ended by CRLF.
  expect(file.toString()).toMatch(/^\uFEFF日期,收支类型,.*\r\n.*,支出,餐饮,68\.00,.*,'=火锅\r\n$/)
  await confirm(page)

  await page.goto('/?modal=import')
  await chooseBills(page, file)
  await expect(page.getByText('没有新的账单')).toBeVisible()
})
