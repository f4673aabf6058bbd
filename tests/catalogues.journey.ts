/*
 * Makes a category offline on one device, uses it there for a record, and looks for both on a
 * second device after the sync. The tablet signs in before the category exists, so it has to learn
 * of it by fetching.
 */
import { expect, fetchNews, hear, record, register, signIn, test, waitForWorker } from './household'

test('a category made without a network is in the keypad at once, and on the other device after the sync', async ({
  browser,
}) => {
  // Each page opened from the browser has a context of its own, so these are two devices with
  // separate storage.
  const [phone, tablet] = [await browser.newPage(), await browser.newPage()]
  const chip = phone.getByTitle('点击打开数据同步中心')
  await register(phone)
  await expect(chip).toHaveText('已同步')
  await signIn(tablet)

  // Opened once, the page is there without a network, too.
  await phone.goto('/?modal=category_settings&sub=add')
  await phone.getByLabel('类别名称').fill('露营')
  await waitForWorker(phone)
  await phone.context().setOffline(true)
  await phone.getByRole('button', { name: '完成' }).click()
  await hear(phone, '类别「露营」已保存到本机')
  // This names the last place in the list, not the category: after the move up, another one stands
  // there.
  const camping = phone.getByRole('dialog', { name: '类别设置' }).getByRole('listitem').last()
  await expect(camping).toContainText('露营')
  await camping.getByTitle('上移').click()
  await expect(camping).not.toContainText('露营')
  // The inner page is closed first. Without exact, 设置 would match 类别设置 as well.
  for (const page of ['类别设置', '设置']) {
    await phone.getByRole('dialog', { name: page, exact: true }).getByRole('button', { name: '返回' }).click()
  }
  await record(phone, { amount: '260', category: '露营', notes: '帐篷' })

  await phone.context().setOffline(false)
  // The chip has to settle before the tablet looks, as category and record were both waiting on
  // the phone.
  await expect(chip).toHaveText('已同步', { timeout: 30_000 })
  await fetchNews(tablet, tablet.getByRole('listitem').filter({ hasText: '露营' }))
  await tablet.getByTitle('记一笔').click()
  const categories = tablet.getByRole('group', { name: '分类' }).getByRole('button')
  await expect(categories.filter({ hasText: '露营' })).toBeVisible()
})
