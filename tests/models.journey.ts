/*
 * Drives two pages against one server: a member's chat and the operator's console. The model
 * behind the chat is a local fake that plays back what was queued with `next` and keeps the
 * requests it gets, so the test sees what the chat shows and also whether the model was asked.
 * Each reply has to be queued before the message that uses it. The switch is thrown in the
 * console, has to outlast a restart of the server, and is lifted in the console again.
 */
import { startFakeModel } from '../server/testing/fake-model'
import { expect, register, test } from './household'
import { makeOperator } from './server'

const PASSWORD = 'right horse'

test('the kill switch stops a model in the middle of a chat, and the rules go on', async ({
  browser,
  page,
  server,
}) => {
  const fake = await startFakeModel()
  // The address of the fake is known once it runs, so the server has to start anew to be given it.
  await server.stop()
  await server.start({ HEHE_AI_URL: fake.url, HEHE_AI_MODEL: 'small' })
  await register(page)
  await page.getByTitle('AI 智能助手').click()
  const chat = page.getByRole('dialog', { name: '禾禾 AI 助理' })
  const say = async (text: string) => {
    await chat.getByLabel('向 AI 提问或描述账单').fill(text)
    await page.keyboard.press('Enter')
  }
  fake.next({ says: '你好呀，今天想记点什么？' })
  await say('你好')
  await expect(chat).toContainText('你好呀，今天想记点什么？')

  const desk = await browser.newPage({ baseURL: server.address, viewport: { width: 1280, height: 800 } })
  await desk.goto(makeOperator(server, 'lin', PASSWORD))
  await desk.getByLabel('管理邮箱 / 账号').fill('lin')
  await desk.getByLabel('登录密码').fill(PASSWORD)
  await desk.getByRole('button', { name: '安全登入' }).click()
  const entry = desk
    .getByRole('navigation', { name: '后台' })
    .getByRole('button', { name: 'AI 智脑模型调度' })
  await expect(entry).toContainText('在线')
  await entry.click()

  await test.step('amid an answer', async () => {
    fake.next({ stalls: true })
    await say('这个月花了多少')
    // The greeting was request one. A count of 2 shows that this question has reached the model
    // and hangs there, so the switch is pressed during an answer and not before it.
    await expect.poll(() => fake.requests.length).toBe(2)
    await desk.getByRole('button', { name: '紧急一键熔断' }).click()
    await desk.getByRole('button', { name: '确定' }).click()
    await desk.getByRole('button', { name: '我知道了' }).click()
    await expect(chat).toContainText('AI 已由管理员暂停，以上由内置规则回答')
  })

  await test.step('also after a restart, and the console knows', async () => {
    await server.stop()
    // The model is configured as before, so what keeps it off now is the remembered switch and not
    // a lack of settings.
    await server.start({ HEHE_AI_URL: fake.url, HEHE_AI_MODEL: 'small' })
    await desk.getByRole('button', { name: '刷新数据' }).click()
    await expect(entry).toContainText('熔断')
    await say('昨天打车23.5')
    await expect(chat.getByRole('button', { name: '一键确认入账' })).toBeVisible()
    // Still the same two: the taxi ride was understood without asking the model.
    expect(fake.requests).toHaveLength(2)
  })

  await desk.getByRole('button', { name: '立即解除熔断' }).click()
  await desk.getByRole('button', { name: '确定' }).click()
  await expect(entry).toContainText('在线')
  fake.next({ says: '我又回来了。' })
  await say('在吗')
  await expect(chat).toContainText('我又回来了。')
  fake.stop()
})
