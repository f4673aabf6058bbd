/*
 * Follows one account through two pages at once, the operator's console and the phone of the
 * person who uses it. The operator makes the account, bans it while a record is being typed and
 * lifts the ban again, and the phone must keep that record and deliver it in the end. The steps
 * share both pages and their state, so they work in this order only.
 */
import { expect, fillLogin, PASSWORD, record, signIn, signInAgain, test } from './household'
import { makeOperator } from './server'

test('an account is made, signs in elsewhere, is banned in the middle of a record, and loses nothing', async ({
  browser,
  page,
  server,
}) => {
  const table = page.getByRole('table', { name: '用户' })
  // Presses a button in the dialog of that title, always on the operator's page. The phone's
  // dialogs are handled separately.
  const answer = (title: string, button: string) =>
    page.getByRole('dialog', { name: title }).getByRole('button', { name: button }).click()

  await test.step('an operator makes an account for grandmother', async () => {
    await page.setViewportSize({ width: 1280, height: 800 })
    await page.goto(makeOperator(server, 'lin', PASSWORD))
    await page.getByLabel('管理邮箱 / 账号').fill('lin')
    await page.getByLabel('登录密码').fill(PASSWORD)
    await page.getByRole('button', { name: '安全登入' }).click()
    await page.getByRole('navigation', { name: '后台' }).getByRole('button', { name: '用户管理' }).click()
    await page.getByRole('button', { name: '新增用户账号' }).click()
    const dialog = page.getByRole('dialog', { name: '新增用户账号' })
    await dialog.getByLabel('账号 / 手机号').fill('Grandma')
    await dialog.getByLabel('登录密码').fill(PASSWORD)
    await dialog.getByLabel('用户昵称').fill('奶奶')
    await page.keyboard.press('Enter')
    await answer('创建成功', '我知道了')
  })

  const phone = await browser.newPage({ baseURL: server.address, viewport: { width: 390, height: 844 } })
  const chip = phone.getByTitle('点击打开数据同步中心')
  const keypad = phone.getByRole('dialog')
  await test.step('she finds a book ready', async () => {
    // The account was entered as 'Grandma', yet the login and the table use small letters, so the
    // name is expected to be stored that way.
    await signIn(phone, 'grandma')
    await record(phone, { amount: '12', category: '餐饮', notes: '豆浆' })
    await expect(chip).toHaveText('已同步')
  })

  await test.step('she is banned while she types, and her record stays on the phone', async () => {
    // The keypad has to be open before the ban and be finished after it. Otherwise this would test
    // a phone that already knew.
    await phone.getByTitle('记一笔').click()
    await keypad.getByRole('button', { name: '7', exact: true }).click()
    await table.getByRole('button', { name: '封禁该用户：grandma' }).click()
    await answer('修改状态', '确定')
    await answer('成功', '我知道了')
    await keypad.getByRole('button', { name: '完成', exact: true }).click()
    // The amount 7 shows as 7.00 in the list although the account is banned by now, so the record
    // was kept on the device.
    await expect(phone.getByRole('listitem').filter({ hasText: '7.00' })).toBeVisible()
  })

  await test.step('with the right password she reads why she cannot come in', async () => {
    await signInAgain(phone)
    await phone.getByLabel('手机号或账号').fill('grandma')
    await phone.getByLabel('登录密码').fill(PASSWORD)
    await phone.getByRole('button', { name: '登 录' }).click()
    await expect(phone.getByRole('dialog', { name: '登录失败' })).toContainText('这个账号已被封禁')
    await phone.getByRole('button', { name: '我知道了' }).click()
  })

  await test.step('once she may come back, the record reaches the server', async () => {
    await table.getByRole('button', { name: '解封恢复该用户：grandma' }).click()
    await answer('修改状态', '确定')
    await answer('成功', '我知道了')
    await fillLogin(phone, 'grandma')
    // Synced now means that the record typed during the ban has left the phone as well.
    await expect(chip).toHaveText('已同步')
    await page.getByRole('button', { name: '查询' }).click()
    // The table is queried anew first. The two records are the 12 from before the ban and the 7
    // typed during it.
    await expect(table.getByRole('row', { name: 'grandma' })).toContainText('2 笔')
  })
})
