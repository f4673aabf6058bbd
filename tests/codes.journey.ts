/*
 * Takes text message codes from the operator's settings to the people who use them. A fake service
 * stands in for the sender of messages: the operator enters its address in the console, and the
 * later steps read the codes out of the requests it received. The steps build on each other, since
 * no code can arrive before the address is saved. The phones are pages of their own beside the
 * operator's.
 */
import { startFakeService } from '../server/testing/fake-service'
import { expect, hear, PASSWORD, record, test } from './household'
import { makeOperator } from './server'

test('once an operator has said who sends them, people come in by a code on their phone', async ({
  browser,
  page,
  server,
}) => {
  const sms = await startFakeService()

  await test.step('an operator names the address, and unlocks first', async () => {
    await page.setViewportSize({ width: 1280, height: 800 })
    await page.goto(makeOperator(server, 'lin', PASSWORD))
    await page.getByLabel('管理邮箱 / 账号').fill('lin')
    await page.getByLabel('登录密码').fill(PASSWORD)
    await page.getByRole('button', { name: '安全登入' }).click()
    const entry = page.getByRole('navigation', { name: '后台' }).getByRole('button', { name: '短信服务网关' })
    await entry.click()
    await page.getByRole('switch', { name: '短信验证服务' }).click()
    await page.getByLabel('HTTP Webhook 推送地址').fill(sms.url)
    const save = page.getByRole('button', { name: '保存短信配置' })
    // This first press does not save yet but asks for the password. Once the unlock is done, the
    // same button is pressed again.
    await save.click()
    await page.getByLabel('输入您的登录密码').fill(PASSWORD)
    await page.keyboard.press('Enter')
    await page.getByRole('button', { name: '我已安全备份恢复码，进入明文大盘' }).click()
    await save.click()
    await page.getByRole('dialog', { name: '保存成功' }).getByRole('button', { name: '我知道了' }).click()
    await expect(entry).toContainText('开启')
  })

  // A page made by the browser itself gets its own context, so the phone does not share the
  // operator's cookies.
  const open = () => browser.newPage({ baseURL: server.address, viewport: { width: 390, height: 844 } })
  await test.step('a registration takes the code that came', async () => {
    const phone = await open()
    await phone.goto('/')
    await phone.getByText('没有账号？去注册').click()
    await phone.getByPlaceholder('请输入手机号').fill('138 0013 8000')
    await phone.getByPlaceholder('设置登录密码 (至少6位)').fill(PASSWORD)
    await phone.getByRole('button', { name: '获取验证码' }).click()
    // The countdown on the button also tells that the request went through, so the code can be
    // read from the fake service after it.
    await expect(phone.getByRole('button', { name: /^\d+s$/ })).toBeDisabled()
    const { phone: number, code } = sms.requests.at(-1)!.body
    // The number was typed with spaces and has to reach the service without them.
    expect(number).toBe('13800138000')

    const field = phone.getByPlaceholder('请输入短信验证码')
    // Picks a wrong code that cannot be right by chance: 111111, or 222222 if the real one happens
    // to be 111111.
    await field.fill(code === '111111' ? '222222' : '111111')
    await phone.getByRole('button', { name: '立即注册并登录' }).click()
    await phone.getByRole('dialog', { name: '注册失败' }).getByRole('button', { name: '我知道了' }).click()
    // One wrong try must not use up the code that came.
    await field.fill(code)
    await phone.getByRole('button', { name: '立即注册并登录' }).click()
    await hear(phone, '注册成功')
    await record(phone, { amount: '12', category: '餐饮' })
    await phone.close()
  })

  await test.step('a number that nobody knows comes in by a code alone, and finds a book', async () => {
    const phone = await open()
    await phone.goto('/')
    await phone.getByRole('button', { name: '验证码登录' }).click()
    await phone.getByPlaceholder('请输入11位手机号码').fill('13800138001')
    await phone.getByRole('button', { name: '获取验证码' }).click()
    await hear(phone, '验证码已发送')
    // The last request belongs to this number only because the notice above was awaited. Read
    // earlier, it could still be the code of the registration.
    await phone.getByPlaceholder('请输入验证码').fill(sms.requests.at(-1)!.body.code)
    await phone.getByRole('button', { name: '立即登录' }).click()
    await hear(phone, '登录成功')
    await record(phone, { amount: '7', category: '餐饮' })
    await expect(phone.getByTitle('点击打开数据同步中心')).toHaveText('已同步')
  })
  sms.stop()
})
