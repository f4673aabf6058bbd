import type { Page } from '@playwright/test'
import { formatLocalDate } from '../src/ledger/calendar'
import { addDays } from '../src/ledger/dates'
import { askServer, expect, register, signIn, test } from './household'
import { clockFrom, makeOperator } from './server'

const PASSWORD = 'right horse'
const TOMORROW = addDays(formatLocalDate(), 1)

const message = (page: Page) => page.getByRole('listitem').filter({ hasText: '年货清单' })

async function openMessages(page: Page) {
  await page.goto('/?modal=messages')
  await expect(page.getByRole('button', { name: '欢迎使用禾禾记账' })).toBeVisible()
}

async function writeMessage(page: Page) {
  await page.getByRole('button', { name: '新建推送任务' }).click()
  const dialog = page.getByRole('dialog', { name: '新建消息推送任务' })
  await dialog.getByLabel('消息标题').fill('年货清单')
  await dialog.getByRole('button', { name: '预约定时' }).click()
  await dialog.getByLabel('北京时间').fill(`${TOMORROW}T08:00`)
  await dialog.getByText('附加专属福利礼包').click()
  await dialog.getByRole('button', { name: '100分' }).click()
  await dialog.getByRole('textbox', { name: '消息正文内容' }).fill('先看看去年花了多少')
  const choosing = page.waitForEvent('filechooser')
  await dialog.getByRole('button', { name: '插入图片' }).click()
  await (await choosing).setFiles('public/logo.png')
  await page.getByRole('button', { name: '我知道了' }).click()
  await dialog.getByRole('button', { name: '手机端效果预览' }).click()
  await expect(dialog.getByRole('img', { name: 'logo.png' })).toBeVisible()
  await dialog.getByRole('button', { name: '加入定时队列' }).click()
  await page.getByRole('button', { name: '我知道了' }).click()
}

test('a message for tomorrow comes at eight in Beijing, and its gift is claimed once on two phones', async ({
  browser,
  page,
  server,
}) => {
  const baseURL = server.address
  const other = await (await browser.newContext({ baseURL })).newPage()
  await register(page)
  await signIn(other)

  const abroad = await browser.newContext({
    baseURL,
    timezoneId: 'America/New_York',
    viewport: { width: 1280, height: 800 },
  })
  const operator = await abroad.newPage()
  await operator.goto(makeOperator(server, 'lin', PASSWORD))
  await operator.getByLabel('管理邮箱 / 账号').fill('lin')
  await operator.getByLabel('登录密码').fill(PASSWORD)
  await operator.getByRole('button', { name: '安全登入' }).click()
  await operator
    .getByRole('navigation', { name: '后台' })
    .getByRole('button', { name: '消息推送中枢' })
    .click()
  await writeMessage(operator)
  await expect(operator.getByRole('row', { name: '年货清单' })).toContainText('待发送')
  await abroad.close()

  await server.stop()
  await server.start(clockFrom(`${TOMORROW}T07:50:00+08:00`))
  await openMessages(page)
  await expect(message(page)).toHaveCount(0)

  await server.stop()
  await server.start(clockFrom(`${TOMORROW}T08:00:00+08:00`))
  const phones = [page, other]
  for (const phone of phones) {
    await openMessages(phone)
    await message(phone).getByRole('button', { name: '年货清单' }).click()
    await expect(message(phone).getByRole('img', { name: 'logo.png' })).toBeVisible()
  }
  await Promise.all(
    phones.map(async (phone) => {
      await message(phone).getByRole('button', { name: '领取福利' }).click()
      await expect(phone.getByText(/^已领取 100 积分$|已经领取过了/).first()).toBeVisible()
    }),
  )
  for (const phone of phones) {
    await openMessages(phone)
    await message(phone).getByRole('button', { name: '年货清单' }).click()
    await expect(message(phone).getByText('已领取')).toBeVisible()
  }
  const { data } = await askServer(page, '/api/points/center')
  expect(data.points).toBe(100)
})
