import type { Page } from '@playwright/test'
import { expect, fillLogin, hear, openSyncCenter, record, register, test } from './household'
import { makeOperator } from './server'

const MAMA = '13800138000'
const PAPA = '13900139000'
const OPERATOR = 'right horse'

/** Of how many people there is anything in this browser. */
const countLedgers = (page: Page) =>
  page.evaluate(async () => {
    const names = (await indexedDB.databases()).map(({ name }) => name!)
    const people = [...names, ...Object.keys(localStorage)].flatMap(
      (name) => /:u:([\w-]+)/.exec(name)?.[1] ?? [],
    )
    return new Set(people).size
  })

async function sendEverything(page: Page) {
  const centre = await openSyncCenter(page)
  await centre.getByRole('button', { name: '立即手动对齐云端' }).click()
  await hear(page, '待同步队列已处理')
  await centre.getByRole('button', { name: '关闭同步中心' }).click()
}

async function openSecurityPage(page: Page, link: string) {
  await page.goto(link)
  await page.getByLabel('管理邮箱 / 账号').fill('lin')
  await page.getByLabel('登录密码').fill(OPERATOR)
  await page.getByRole('button', { name: '安全登入' }).click()
  await page.getByRole('button', { name: '安全与 2FA 核验' }).click()
}

async function renewAddress(page: Page): Promise<string> {
  await page.getByRole('button', { name: '生成新入口' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '生成新入口' }).click()
  await expect(page.getByText('新入口已生效。请保存新链接，重新登录。')).toBeVisible()
  return (await page.getByRole('link', { name: '在新标签页打开' }).getAttribute('href'))!
}

test('a web login dies with its address, and the plain address opened after it shows nothing of it', async ({
  browser,
  page: papa,
  server,
}) => {
  const mama = await browser.newPage({ baseURL: server.address })
  await register(mama, MAMA)
  await record(mama, { amount: '68', category: '餐饮', notes: '和爸妈吃火锅' })
  await sendEverything(mama)
  await register(papa, PAPA)
  await record(papa, { amount: '12', category: '交通', notes: '地铁' })

  const operator = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await openSecurityPage(operator, makeOperator(server, 'lin', OPERATOR))
  const address = await renewAddress(operator)

  /** Somebody signs in on the private page, in a tab of their own. */
  async function visit(phone = MAMA) {
    const tab = await papa.context().newPage()
    await tab.goto(address)
    await fillLogin(tab, phone)
    return tab
  }

  /** After the first sync the page finds out that nothing is unsent. */
  async function leave(tab: Page) {
    await sendEverything(tab)
    await sendEverything(tab)
    await tab.close()
  }

  await test.step("mama's ledger is open in papa's browser as long as her page", async () => {
    const tab = await visit()
    await expect(tab.getByText('和爸妈吃火锅')).toBeVisible()
    await papa.reload()
    await expect(papa.getByText('地铁')).toBeVisible()
    expect(await countLedgers(papa)).toBe(2)
    await leave(tab)
    await expect.poll(() => countLedgers(papa)).toBe(1)
  })

  await test.step('what she could not send waits for her, and for nobody else', async () => {
    const tab = await visit()
    await expect(tab.getByText('和爸妈吃火锅')).toBeVisible()
    await tab.route('**/api/sync/**', (route) => route.abort())
    await record(tab, { amount: '9', category: '餐饮', notes: '路上的豆浆' })
    await tab.close()
    await papa.reload()
    await expect(papa.getByText('地铁')).toBeVisible()
    expect(await countLedgers(papa)).toBe(2)

    const again = await visit()
    await expect(again.getByText('路上的豆浆')).toBeVisible()
    await leave(again)
    await expect.poll(() => countLedgers(papa)).toBe(1)
  })

  await test.step('whoever uses the browser every day keeps their ledger, also after a visit', async () => {
    const tab = await visit(PAPA)
    await expect(tab.getByText('地铁')).toBeVisible()
    await leave(tab)
    await papa.context().setOffline(true)
    await papa.reload()
    await expect(papa.getByText('地铁')).toBeVisible()
    await papa.context().setOffline(false)
  })

  await test.step('a new address ends the logins of the former one', async () => {
    const tab = await visit()
    await expect(tab.getByText('和爸妈吃火锅')).toBeVisible()
    await renewAddress(operator)
    await tab.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
    await expect(tab.getByText('请重新登录查看账本')).toBeVisible()
    await expect(tab.getByText('和爸妈吃火锅')).toHaveCount(0)
    expect((await tab.reload())!.status()).toBe(404)
    await tab.goto('/')
    await expect(tab.getByText('地铁')).toBeVisible()
    await expect.poll(() => countLedgers(tab)).toBe(1)
  })
})
