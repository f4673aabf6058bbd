/*
 * Runs one journey through the charts for two currencies, one written with decimals and one
 * without. Two records are made, the bigger one is opened from its category and corrected on the
 * keypad, and the category and the total must both follow. The second half rests on the first:
 * without a network it expects just what was opened while there was one, so the order of the
 * clicks matters.
 */
import type { Page } from '@playwright/test'
import { expect, openBook, record, register, test, waitForWorker } from './household'

const openCharts = (page: Page) => page.getByRole('button', { name: '图表', exact: true }).click()
const ranked = (page: Page, category: string) =>
  page.getByRole('main').getByRole('button').filter({ hasText: category })

/**
 * The figures of a row hang together: 68.5 + 31.5 = 100.00, then 68.5 + 12 = 80.50, and 80.50 +
 * 31.5 = 112.00. Whoever changes one has to work out the others again.
 */
const BOOKS = [
  {
    currency: 'CNY',
    dinner: '68.5',
    fare: '31.5',
    more: '+12',
    total: '100.00',
    after: '80.50',
    sum: '112.00',
  },
  {
    currency: 'JPY',
    dinner: '6850',
    fare: '3150',
    more: '+120',
    total: '10,000',
    after: '6,970',
    sum: '10,120',
  },
]

for (const { currency, dinner, fare, more, total, after, sum } of BOOKS) {
  test(`from the chart into a category, and a wrong record is corrected there, in ${currency}`, async ({
    page,
    context,
  }) => {
    await register(page)
    if (currency !== 'CNY') await openBook(page, currency)
    await record(page, { category: '餐饮', amount: dinner, notes: '火锅' })
    await record(page, { category: '交通', amount: fare })
    await openCharts(page)
    await expect(page.getByRole('main')).toContainText(`¥ ${total}`, { timeout: 30_000 })

    await ranked(page, '餐饮').click()
    const detail = page.getByRole('dialog', { name: '餐饮' })
    await detail.getByRole('button', { name: '火锅' }).click()
    const editor = page.getByRole('dialog', { name: '修改账单流水' })
    await editor.getByTitle('点击唤起数字算盘键盘快速计算与追加支出').click()
    const calculator = page.getByRole('dialog', { name: '金额算盘与追加计算' })
    // The spread presses one key for each character: '+12' becomes +, 1, 2, and then = and 完成
    // follow.
    for (const key of [...more, '=', '完成']) {
      await calculator.getByRole('button', { name: key, exact: true }).click()
    }
    await editor.getByRole('button', { name: '保存修改' }).click()
    await expect(detail.getByRole('listitem')).toContainText(`-¥${after}`)
    // Still one record, so the correction replaced the old amount and booked nothing beside it.
    await expect(detail).toContainText('1 笔')
    await detail.getByRole('button', { name: '返回' }).click()
    await expect(ranked(page, '餐饮')).toContainText(after, { timeout: 30_000 })
    await expect(page.getByRole('main')).toContainText(`¥ ${sum}`)

    // Without a network the periods that were looked at still show, and a category lists its records.
    await page.getByRole('button', { name: '年', exact: true }).click()
    await expect(ranked(page, '餐饮')).toContainText(after)
    // The reload below has no network, so the service worker has to be ready to serve the page.
    await waitForWorker(page)
    await context.setOffline(true)
    await page.reload()
    await openCharts(page)
    await expect(ranked(page, '餐饮')).toContainText(after)
    await page.getByRole('button', { name: '收入', exact: true }).click()
    // Income was not opened while there was a network, so there is no snapshot to show.
    await expect(page.getByText('本机尚无当前周期的统计快照，请联网后查看。')).toBeVisible()
    await page.getByRole('button', { name: '支出', exact: true }).click()
    await page.getByRole('button', { name: '年', exact: true }).click()
    await ranked(page, '餐饮').click()
    // The locator made before the reload still serves, because it is looked up anew at each use.
    await expect(detail.getByRole('listitem')).toContainText('火锅')
  })
}
