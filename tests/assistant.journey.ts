/*
 * Three journeys through the assistant's dialog: a typed sentence that becomes a record after one
 * confirmation, a spoken question, and help texts that land in the input. Each registers first and
 * enters by openChat, whose dialog then limits the searches to the chat. The first also cuts an
 * answer halfway and signs in a second device, to see that message and record stand there once.
 */
import type { Page } from '@playwright/test'
import { expect, fetchNews, hear, register, signIn, test } from './household'

// Behind the worker, nobody could cut the line here.
test.use({ serviceWorkers: 'block' })

const openChat = async (page: Page) => {
  await page.getByTitle('AI 智能助手').click()
  return page.getByRole('dialog', { name: '禾禾 AI 助理' })
}

test('a sentence becomes a record on both devices, also when the line breaks within the answer', async ({
  page,
  browser,
}) => {
  await register(page)
  const tablet = await (await browser.newContext()).newPage()
  await signIn(tablet)

  // The first request is cut, and later ones pass untouched, so the retry can succeed.
  let isCut = false
  await page.route('**/api/v1/ai/chat/stream*', async (route) => {
    if (isCut) return route.continue()
    isCut = true
    // The server gets the request and answers in full before the page sees half of it. The retry
    // therefore repeats a message that the server has already handled.
    const answer = await route.fetch()
    const text = await answer.text()
    // An odd length does no harm, as slice drops the fraction: of 101 characters, 50 are sent.
    await route.fulfill({ contentType: 'text/event-stream', body: text.slice(0, text.length / 2) })
  })
  const chat = await openChat(page)
  const input = chat.getByLabel('向 AI 提问或描述账单')
  await input.fill('今天打车23.5')
  await input.press('Enter')
  await expect(page.getByText('连接已中断，请重试核对原消息；不会重复扣费')).toBeVisible()
  await page.getByRole('button', { name: '我知道了' }).click()
  // The sentence is back in the input, so the retry needs no typing.
  await expect(input).toHaveValue('今天打车23.5')
  await chat.getByRole('button', { name: '发送消息' }).click()

  await chat.getByRole('button', { name: '一键确认入账' }).click()
  await hear(page, '交易已成功记入账本')
  // Sent twice, the sentence still has to stand in the chat once.
  await expect(chat.getByText('今天打车23.5')).toHaveCount(1)
  await chat.getByRole('button', { name: '返回' }).click()
  await expect(page.getByRole('listitem')).toContainText('23.50')

  await fetchNews(tablet, tablet.getByRole('listitem').filter({ hasText: '23.50' }))
  const same = await openChat(tablet)
  await expect(same.getByText('已成功记入账本')).toBeVisible()
  await expect(same.getByText('今天打车23.5')).toHaveCount(1)
})

test('whoever has no keyboard at hand speaks', async ({ page }) => {
  await page.addInitScript(() => {
    // It hears one sentence.
    class Recogniser extends EventTarget {
      start() {
        this.dispatchEvent(new Event('start'))
        // An array with isFinal on it has the shape of a browser's recognition result:
        // alternatives by index, and the flag beside them.
        const heard = Object.assign([{ transcript: '这个月花了多少' }], { isFinal: true })
        // The result comes after start() has returned, so handlers that are attached right after
        // the call still hear it.
        setTimeout(() => {
          this.dispatchEvent(Object.assign(new Event('result'), { resultIndex: 0, results: [heard] }))
          this.dispatchEvent(new Event('end'))
        })
      }
      stop() {}
    }
    // Init scripts run before those of the page, so the app finds this class from its first look.
    // It has to be added before register opens the page.
    Object.assign(window, { SpeechRecognition: Recogniser })
  })
  await register(page)
  const chat = await openChat(page)
  const input = chat.getByLabel('向 AI 提问或描述账单')
  await input.fill('请问')
  await chat.getByRole('button', { name: '开始语音输入' }).click()
  // What was typed stays, and the spoken words follow after a space.
  await expect(input).toHaveValue('请问 这个月花了多少')
  // The button has its first name again once the end event has closed the listening.
  await expect(chat.getByRole('button', { name: '开始语音输入' })).toBeVisible()
  await chat.getByRole('button', { name: '发送消息' }).click()
  // No record was made in this journey, so the answer has to say that there is none.
  await expect(chat).toContainText('没有')
})

test('the help fills in examples and styles, and decides nothing', async ({ page }) => {
  await register(page)
  const chat = await openChat(page)
  const input = chat.getByLabel('向 AI 提问或描述账单')
  await input.fill('早饭 8 元')
  await chat.getByRole('button', { name: 'AI 使用帮助', exact: true }).click()
  await page.getByRole('button', { name: '填入自然语言记账草稿示例' }).click()
  // The example goes on a new line below the text that was there, and replaces nothing.
  await expect(input).toHaveValue(/^早饭 8 元\n请生成一笔草稿/)
  await expect(input).toBeFocused()

  await chat.getByRole('button', { name: 'AI 使用帮助', exact: true }).click()
  await page.getByRole('button', { name: '提示词设定引导' }).click()
  await page.getByRole('button', { name: '去设定此风格 →' }).first().click()
  const settings = page.getByRole('dialog', { name: 'AI 助理设置' })
  // The style is filled into the field, and saving it remains a press of its own.
  await expect(settings.getByLabel('我的提示词')).toHaveValue(/^先用不超过三句话/)
  await settings.getByRole('button', { name: '保存设置' }).click()
  await expect(settings.getByText('已保存。服务器接上 AI 模型后，回答会照它来。')).toBeVisible()
})
