import { expect, record, register, signIn, test } from './household'

test('the back button closes what is open, returns through the tabs and then leaves', async ({ page }) => {
  await register(page)
  const dialogs = page.getByRole('dialog')
  const tabs = page.getByRole('navigation', { name: '主页面导航' })
  const openTab = tabs.locator('[aria-current=page]')

  await page.getByTitle('记一笔').click()
  await page.getByPlaceholder('点击填写备注').fill('火锅')
  await page.getByTitle(/点击切换扣款账户/).click()
  await expect(dialogs).toHaveCount(2)
  for (const left of [1, 0]) {
    await page.evaluate(() => history.back())
    await expect(dialogs).toHaveCount(left)
  }

  await tabs.getByRole('button', { name: '资产' }).click()
  await tabs.getByRole('button', { name: '我的' }).click()
  for (const tab of ['资产', '明细']) {
    await page.evaluate(() => history.back())
    await expect(openTab).toHaveText(tab)
  }

  // Closed by its own button: nothing is left to go back from.
  await page.getByTitle('记一笔').click()
  await page.getByRole('button', { name: '取消' }).click()
  await expect(dialogs).toHaveCount(0)
  await page.evaluate(() => history.back())
  await expect(page).toHaveURL('about:blank')
})

test('whoever signs out finds the ledger again after the next login', async ({ page }) => {
  await register(page)
  await record(page, { amount: '68', category: '餐饮', notes: '火锅' })
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '退出登录' }).click()
  await page.getByRole('button', { name: '退出', exact: true }).click()
  await expect(page.getByRole('dialog', { name: '账号密码登录' })).toBeVisible()
  await expect(page.getByText('火锅')).toHaveCount(0)
  await signIn(page)
  await expect(page.getByRole('listitem')).toContainText('火锅')
})
