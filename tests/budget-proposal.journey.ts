/*
 * Imports three expenses of last month, from which the app proposes a budget of their sum, 1000.
 * The total and the shares are then changed in turn, each of which has to move the other, and the
 * result is applied to the budget page.
 */
import { chooseBills, expect, register, test } from './household'

/**
 * The Swedish format is year-month-day, so 15 January 2027 in Shanghai gives 2027 and 1.
 */
const [year, month] = new Date()
  .toLocaleDateString('sv', { timeZone: 'Asia/Shanghai' })
  .split('-')
  .map(Number)
/**
 * Date.UTC counts months from 0, so two less is last month. January gives -1, which rolls back:
 * 2027 and 1 become 2026-12-01.
 */
const lastMonth = new Date(Date.UTC(year!, month! - 2, 1)).toISOString().slice(0, 10)

test('a budget proposed from the past is reshaped and applied in one go', async ({ page }) => {
  await register(page)
  await page.getByRole('button', { name: '导入CSV' }).click()
  const bills = [
    '日期,收支类型,分类,金额',
    ...['住房,600', '餐饮,300', '交通,100'].map((row) => `${lastMonth},支出,${row}`),
  ]
  await chooseBills(page, Buffer.from(bills.join('\n')))
  const card = page.getByRole('dialog', { name: '导入账单明细 CSV' })
  await expect(card).toContainText('新增 3 笔账单')
  await card.getByText('关闭').click()

  await page.getByRole('button', { name: '预算', exact: true }).click()
  await page.getByRole('button', { name: 'AI 智能动态预算' }).click()
  const sheet = page.getByRole('dialog', { name: 'AI 智能动态预算' })
  const overall = sheet.getByLabel('建议总预算')
  await expect(overall).toHaveValue('1000')

  // Digit by digit, as a thumb would.
  await overall.click()
  await overall.fill('')
  // On the way the total is empty, then 1, 15 and 150. The shares must outlive these steps: at
  // 1500, one and a half times the proposal, 600 becomes 900, 300 becomes 450 and 100 becomes 150.
  await overall.pressSequentially('1500')
  await expect(sheet.getByLabel('住房的额度')).toHaveValue('900')
  await expect(sheet.getByLabel('餐饮的额度')).toHaveValue('450')
  await expect(sheet.getByLabel('交通的额度')).toHaveValue('150')
  await sheet.getByLabel('餐饮的额度').fill('350')
  // Now the sum follows the parts: 900 + 350 + 150.
  await expect(overall).toHaveValue('1400')

  await sheet.getByRole('button', { name: '一键应用 AI 推荐预算' }).click()
  await expect(sheet).toBeHidden()
  await expect(page.getByText('1,400.00').first()).toBeVisible()
  await expect(page.getByRole('listitem').filter({ hasText: '住房' })).toContainText('900.00')
})
