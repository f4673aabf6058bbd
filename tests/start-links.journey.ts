import { expect, hear, register, test } from './household'

test('a link opens what it names, and a reload does not ask for it again', async ({ page }) => {
  await register(page)
  await page.goto('/?view=asset&modal=budget&hide_amount=1')
  const budget = page.getByRole('dialog', { name: /预算$/ })
  const openTab = page.getByRole('navigation', { name: '主页面导航' }).locator('[aria-current=page]')
  await expect(budget).toBeVisible()
  await expect(page).toHaveURL('/?hide_amount=1')
  await page.evaluate(() => history.back())
  await expect(budget).toBeHidden()
  await expect(openTab).toHaveText('资产')
  await page.evaluate(() => history.back())
  await expect(openTab).toHaveText('明细')
})

test('a link to a template books it once, after a yes, however often the page is loaded', async ({
  page,
}) => {
  await register(page)
  await page.evaluate(() => {
    const coffee = {
      id: 'coffee',
      name: '生椰拿铁',
      type: 'EXPENSE',
      amount: 18,
      category: '餐饮',
      account: '微信',
    }
    localStorage.setItem('cq_quick_templates', JSON.stringify([coffee]))
  })
  await page.goto('/?action=template_record&template_id=coffee')
  await expect(page.getByRole('dialog')).toContainText('按模板【生椰拿铁】记一笔支出 ¥18.00？')
  await page.getByRole('button', { name: '入账', exact: true }).click()
  await hear(page, '极速入账【生椰拿铁】')

  const records = page.getByRole('listitem').filter({ hasText: '生椰拿铁' })
  await expect(records).toHaveCount(1)
  await page.reload()
  await expect(records).toHaveCount(1)
  // Once the page answers the shell, it has followed its links, too.
  await expect(async () => {
    await page.evaluate(() => window.dispatchEvent(new CustomEvent('app:open_budget')))
    await expect(page.getByRole('dialog')).toHaveAccessibleName(/预算$/, { timeout: 1_000 })
  }).toPass()
  await expect(records).toHaveCount(1)
})
