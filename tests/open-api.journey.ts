/*
 * Follows an access token from its making to its end, with calls sent from outside the page as
 * another program would send them. In the first test the owner makes the token in the page and
 * revokes it there; in the second an operator bans it in the console and restores it. The same
 * token is sent before and after each change, so a different status can be put down to that
 * change.
 */
import { askServer, expect, hear, PASSWORD, register, test } from './household'
import { makeOperator } from './server'

test('another program records with a token, until it is taken back', async ({ page, request }) => {
  await register(page)
  await page.goto('/?modal=openapi')
  await page.getByRole('button', { name: '生成专属令牌' }).click()
  const token = await page.getByRole('status').filter({ hasText: 'hehe_' }).innerText()

  const send = (text: string) =>
    request.post('/api/v1/quick-record', { data: { text }, headers: { Authorization: `Bearer ${token}` } })
  expect(await send('昨天打车 23.5')).toBeOK()

  // The page records as the program does, and shows what was understood.
  await page.getByRole('button', { name: '发送测试记账请求' }).click()
  await expect(page.getByText('¥39.50')).toBeVisible()

  await page.getByRole('button', { name: '吊销' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await hear(page, 'PAT 令牌已成功吊销')
  expect((await send('昨天打车 23.5')).status()).toBe(403)

  await page.getByRole('button', { name: '返回' }).click()
  // Revoking the token ends its use but leaves the records made with it in the book.
  await expect(page.getByText('打车').first()).toBeVisible()
  await expect(page.getByText('39.50').first()).toBeVisible()
})

test('a token that was lost is banned between two calls', async ({ browser, page, request, server }) => {
  // A page from `browser.newPage` has a context of its own, so the member's login and the
  // operator's do not mix.
  const phone = await browser.newPage({ baseURL: server.address })
  await register(phone)
  // The name given here is how the row is found in the console's table later.
  const { token } = await askServer(phone, '/api/v1/pat/generate', { name: '旧手机' })
  const send = async () => {
    const headers = { Authorization: `Bearer ${token}` }
    return (await request.post('/api/v1/quick-record', { data: { text: '打车 23.5' }, headers })).status()
  }
  expect(await send()).toBe(200)

  await page.setViewportSize({ width: 1280, height: 800 })
  await page.goto(makeOperator(server, 'lin', PASSWORD))
  await page.getByLabel('管理邮箱 / 账号').fill('lin')
  await page.getByLabel('登录密码').fill(PASSWORD)
  await page.getByRole('button', { name: '安全登入' }).click()
  await page.getByRole('navigation', { name: '后台' }).getByRole('button', { name: 'OpenAPI' }).click()
  const row = page.getByRole('table', { name: '访问令牌' }).getByRole('row', { name: '旧手机' })
  // The one call made above has been counted.
  await expect(row).toContainText('累计 1 次')

  // Each change takes three clicks: the button in the row, the confirmation, and the notice of
  // success. Waiting for that notice makes sure that the next call meets the new state.
  const press = async (button: string, title: string) => {
    await row.getByRole('button', { name: button }).click()
    await page.getByRole('dialog', { name: title }).getByRole('button', { name: '确定' }).click()
    await page.getByRole('dialog', { name: '成功' }).getByRole('button', { name: '我知道了' }).click()
  }
  await press('封禁令牌', '强制封禁令牌')
  expect(await send()).toBe(403)
  await press('恢复正常', '恢复正常令牌')
  expect(await send()).toBe(200)
})
