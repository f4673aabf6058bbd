import { duplicateTab, expect, record, register, test, waitForWorker } from './household'

test('a new user records a meal and sees it in today with its total', async ({ page }) => {
  await register(page)
  await record(page, { amount: '5+3', category: '餐饮' })

  const today = page.getByRole('list', { name: '账单明细' })
  await expect(today.getByRole('listitem')).toHaveCount(1)
  await expect(today.getByRole('listitem')).toContainText('餐饮')
  await expect(today.getByRole('listitem')).toContainText('-8.00')
  await expect(today).toContainText('支出: 8.00')
})

test('records made without a network are there after a reload', async ({ page, context }) => {
  await register(page)
  await record(page, { amount: '8', category: '餐饮', notes: '豆浆油条' })
  await waitForWorker(page)

  await context.setOffline(true)
  await record(page, { amount: '12.5', category: '交通', notes: '打车' })
  await record(page, { amount: '30', category: '购物', notes: '纸巾' })
  await page.reload()

  const rows = page.getByRole('listitem')
  await expect(rows).toHaveCount(3)
  await expect(page.getByRole('list', { name: '账单明细' })).toContainText('支出: 50.50')
})

test('a duplicate of the tab shows each new record at once', async ({ page, context }) => {
  await register(page)
  const twin = await duplicateTab(page, context)
  await expect(twin.getByText('本月还没有记账哦')).toBeVisible()

  await record(page, { amount: '6', category: '水果' })
  await expect(twin.getByRole('listitem')).toHaveCount(1)
  await record(twin, { amount: '7', category: '零食' })
  await expect(page.getByRole('listitem')).toHaveCount(2)
})

test('an open calendar shows what another tab records', async ({ page, context }) => {
  await register(page)
  const twin = await duplicateTab(page, context)
  await page.getByTitle('预算日历大盘').click()
  const today = page.getByRole('dialog', { name: '预算日历' }).getByRole('button', { pressed: true })
  await expect(today).not.toContainText('-')

  await record(twin, { amount: '68', category: '餐饮' })
  await expect(today).toContainText('-68')
})
