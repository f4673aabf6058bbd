import { expect, finishRegistration, register, test } from './household'
import { readCode } from './read-code'

test('a friend registers through the code of a saved poster, which then counts one friend more', async ({
  page,
  server,
  browser,
}) => {
  const publicAddress = server.address.replace('localhost', '127.0.0.1')
  await server.stop()
  await server.start({ HEHE_PUBLIC_URL: publicAddress })
  await register(page)
  await page.goto('/?modal=invite')
  const poster = page.getByRole('dialog', { name: '邀请好友 · 专属海报' })
  await expect(poster.getByText('累计成功邀请')).toContainText('0 位好友')

  const download = page.waitForEvent('download')
  await poster.getByRole('button', { name: '保存高清海报到相册' }).click()
  const picture = await download
  const [, code] = /^禾禾记账_专属邀请海报_([A-Z2-9]{8})\.png$/.exec(picture.suggestedFilename())!
  const link = await readCode(page, await picture.path(), 700)
  expect(link).toBe(`${publicAddress}/?invite=${code}#/`)

  const friend = await (await browser.newContext()).newPage()
  await friend.goto(link)
  await finishRegistration(friend, '13900139000')
  await friend.context().close()
  await page.goto('/?modal=invite')
  await expect(poster.getByText('累计成功邀请')).toContainText('1 位好友')

  await server.stop()
  await server.start({ HEHE_REGISTER: 'off' })
  await page.goto('/?modal=invite')
  await expect(poster.getByText('HEHE_REGISTER=off')).toBeVisible()
  await expect(poster.getByText('HEHE_PUBLIC_URL')).toBeVisible()

  const late = await (await browser.newContext()).newPage()
  await late.goto(link)
  await expect(late.getByText('这里不再接受注册')).toBeVisible()
  await expect(late.getByPlaceholder('请输入手机号')).toHaveCount(0)
  await late.getByRole('button', { name: '去登录' }).click()
  await expect(late.getByLabel('手机号或账号')).toBeVisible()
})
