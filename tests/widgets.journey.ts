/*
 * Checks the shortcuts into the ledger: templates that book a record with one tap or by a link,
 * and widgets that show figures and open the right place. The first test works offline until its
 * end and then expects everything to be sent. The second goes through the widgets several times,
 * opening them anew whenever a button has led away from them.
 */
import { expect, hear, record, register, test, waitForWorker } from './household'

test('a template is booked offline with one tap, and by its link', async ({ page, context }) => {
  await register(page)
  // The worker has to be in place before the line is cut, or the next page could not load.
  await waitForWorker(page)
  await context.setOffline(true)
  await page.goto('/?modal=template_widget')
  await page.getByRole('button', { name: '+ 新建模板' }).click()
  const form = page.getByRole('dialog', { name: '新建记账模板' })
  await form.getByLabel('模板名称').fill('周末下午茶')
  await form.getByLabel('默认金额').fill('38')
  await form.getByRole('button', { name: '保存模板' }).click()
  await form.waitFor({ state: 'hidden' })
  // Two quick taps must book one record, as the count of 1 further down shows.
  await page.getByRole('button', { name: '入账：周末下午茶' }).dblclick()
  await hear(page, '已通过【周末下午茶】极速入账 ¥38.00！')

  const id = await page.evaluate(() => JSON.parse(localStorage.getItem('cq_quick_templates')!)[0].id)
  const records = page.getByRole('listitem').filter({ hasText: '周末下午茶' })
  // Opening the link books nothing yet. The count stays at 1 until the button is pressed, then
  // becomes 2.
  await page.goto(`/?action=template_record&template_id=${id}`)
  await expect(records).toHaveCount(1)
  await page.getByRole('button', { name: '入账', exact: true }).click()
  await expect(records).toHaveCount(2)

  await context.setOffline(false)
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await expect(page.getByTitle('点击打开数据同步中心')).toContainText('已同步')
})

test('the widgets show the ledger, and their buttons lead into it', async ({ page }) => {
  await register(page)
  await record(page, { amount: '68', category: '餐饮' })
  const widgets = page.getByRole('dialog', { name: '桌面小部件' })
  const tabs = page.getByRole('navigation', { name: '主页面导航' })
  const openWidgets = async () => {
    await tabs.getByRole('button', { name: '我的' }).click()
    await page.getByRole('button', { name: '系统设置' }).first().click()
    await page.getByRole('button', { name: '桌面小部件' }).click()
  }
  await openWidgets()
  await expect(widgets.getByRole('article').first()).toContainText('本月支出¥68.00')
  await widgets.getByRole('button', { name: '去打卡' }).click()
  await hear(page, '打卡成功，获得')
  // The second check-in on the same day is answered but not counted: the row of days stays at 1.
  await widgets.getByRole('button', { name: '去打卡' }).click()
  await hear(page, '今天已经打过卡了，已连续打卡 1 天')
  await widgets.getByRole('button', { name: '看图表' }).first().click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(tabs.locator('[aria-current=page]')).toHaveText('图表')

  await openWidgets()
  await widgets.getByRole('button', { name: '瑞幸 ¥15' }).click()
  await page.getByRole('button', { name: '我知道了' }).click()
  await expect(page.getByRole('dialog', { name: '记一笔' }).getByLabel('金额')).toContainText('15')
  await page.keyboard.press('Escape')

  await openWidgets()
  await widgets.getByRole('button', { name: '交通' }).first().click()
  // The widgets and the settings have made way for the form, which opens with the tapped category
  // already chosen.
  await expect(page.getByRole('dialog')).toHaveCount(1)
  await expect(page.getByRole('dialog').getByRole('button', { name: '交通', pressed: true })).toBeVisible()
})
