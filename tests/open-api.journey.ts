import { expect, hear, register, test } from './household'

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
  await expect(page.getByText('打车').first()).toBeVisible()
  await expect(page.getByText('39.50').first()).toBeVisible()
})
