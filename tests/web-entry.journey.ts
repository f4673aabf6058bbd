/*
 * Follows a web login at a private address that an operator can renew, in a browser that somebody
 * else uses every day. Mama signs in from tabs of papa's browser, so both ledgers share one
 * storage, and countLedgers tells whose data is still there. The steps build on each other: the
 * accounts, the records and the address made at the start serve all of them, and the last step
 * ends that address. What has been sent must leave with the visitor, what is unsent must wait.
 */
import type { Page } from '@playwright/test'
import { expect, fillLogin, hear, openSyncCenter, record, register, test } from './household'
import { makeOperator } from './server'

const MAMA = '13800138000'
const PAPA = '13900139000'
/**
 * Used both to create the operator and to sign in as one, so the two places can't drift apart.
 */
const OPERATOR = 'right horse'

/** Of how many people there is anything in this browser. */
const countLedgers = (page: Page) =>
  page.evaluate(async () => {
    const names = (await indexedDB.databases()).map(({ name }) => name!)
    // The part after :u: names the person, in databases as well as in localStorage keys. The set
    // counts a person once, however many names there are: a:u:7 and b:u:7:x make 1. Names without
    // that part add nothing.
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

async function openDrafts(page: Page) {
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '系统设置' }).first().click()
  await page.getByRole('button', { name: '家庭加密协作草稿' }).click()
  return page.getByRole('dialog', { name: '家庭加密协作草稿' })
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
  // Read after the notice, so that the link is the new one.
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
  // Her record must be on the server before she signs in elsewhere, as her own phone shares
  // nothing with papa's browser.
  await sendEverything(mama)
  await register(papa, PAPA)
  await record(papa, { amount: '12', category: '交通', notes: '地铁' })

  const operator = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await openSecurityPage(operator, makeOperator(server, 'lin', OPERATOR))
  const address = await renewAddress(operator)

  /** Somebody signs in on the private page, in a tab of their own. */
  async function visit(phone = MAMA) {
    // A tab in papa's context, not a new context: it shares his databases and localStorage, which
    // is what the counts below rely on.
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

  /** Her ledger goes with her page, or when the application is next opened: on a busy phone the page may close too soon. */
  const expectOnlyOwnLedger = () =>
    expect
      .poll(async () => {
        await papa.reload()
        return countLedgers(papa)
      })
      .toBe(1)

  await test.step("mama's ledger is open in papa's browser as long as her page", async () => {
    const tab = await visit()
    await expect(tab.getByText('和爸妈吃火锅')).toBeVisible()
    await papa.reload()
    await expect(papa.getByText('地铁')).toBeVisible()
    // Papa's reload clears nothing while her page is still open: his ledger and hers make 2.
    expect(await countLedgers(papa)).toBe(2)
    await leave(tab)
    await expectOnlyOwnLedger()
  })

  await test.step('what she could not send waits for her, and for nobody else', async () => {
    const tab = await visit()
    await expect(tab.getByText('和爸妈吃火锅')).toBeVisible()
    // The route belongs to this tab alone. The record stays unsent here, and the next tab can send
    // it.
    await tab.route('**/api/sync/**', (route) => route.abort())
    await record(tab, { amount: '9', category: '餐饮', notes: '路上的豆浆' })
    await tab.close()
    await papa.reload()
    await expect(papa.getByText('地铁')).toBeVisible()
    // Her page is closed, yet her ledger stays because of the unsent record. Papa's page still
    // shows his own.
    expect(await countLedgers(papa)).toBe(2)

    const again = await visit()
    await expect(again.getByText('路上的豆浆')).toBeVisible()
    await leave(again)
    await expectOnlyOwnLedger()
  })

  await test.step('an encrypted draft that she wrote last waits for her, too', async () => {
    const tab = await visit()
    const drafts = await openDrafts(tab)
    await expect(drafts).toContainText('请在自己的手机上启用')
    const phone = await openDrafts(mama)
    await phone.getByRole('button', { name: '确认启用（默认仅本机）' }).click()
    await expect(phone).toContainText('本机已获核验')
    await drafts.getByRole('button', { name: '联网刷新与接收' }).click()
    await expect(drafts).toContainText('等待所有者核验本机指纹')
    // The fingerprint is shown in groups of four hex digits. They are collected in order and
    // joined with spaces for the other device to compare.
    const digits = await drafts.getByText(/^[0-9a-f]{4}$/).allInnerTexts()
    await phone.getByRole('button', { name: '核验设备与轮换密钥' }).click()
    await phone.getByPlaceholder('粘贴对方完整指纹').fill(digits.join(' '))
    await phone.getByRole('button', { name: '确认核验并轮换密钥' }).click()
    await expect(phone).toContainText('密钥版本 2')
    // The tab learns of its approval when it asks again, after the phone has confirmed the
    // fingerprint and changed the key.
    await drafts.getByRole('button', { name: '联网刷新与接收' }).click()
    await expect(drafts).toContainText('本机已获核验')
    await drafts.getByRole('button', { name: '关闭加密协作' }).click()
    await tab.getByRole('button', { name: '返回' }).click()
    await tab.getByRole('button', { name: '明细', exact: true }).click()
    // Empties the ordinary queue first, so that the draft written next is the one thing left
    // unsent when the tab closes.
    await sendEverything(tab)
    await sendEverything(tab)

    await tab.route('**/api/v1/encrypted/**', (route) => route.abort())
    await openDrafts(tab)
    await drafts.getByRole('button', { name: '保存共同开支草稿' }).click()
    await tab.getByLabel('金额（人民币）').fill('600')
    await tab.getByLabel('备注').fill('年夜饭定金')
    await tab.getByRole('button', { name: '加密保存并发送草稿' }).click()
    await expect(drafts).toContainText('保存在本机，等待同步')
    await tab.close()

    const again = await visit()
    const found = await openDrafts(again)
    await expect(found).toContainText('年夜饭定金')
    await expect(found).toContainText('已同步')
    await again.close()
  })

  await test.step('whoever uses the browser every day keeps their ledger, also after a visit', async () => {
    const tab = await visit(PAPA)
    await expect(tab.getByText('地铁')).toBeVisible()
    await leave(tab)
    // Offline, the ledger can come from this device alone. That shows that his visit by the
    // private address did not take his own data with it.
    await papa.context().setOffline(true)
    await papa.reload()
    await expect(papa.getByText('地铁')).toBeVisible()
    await papa.context().setOffline(false)
  })

  await test.step('a new address ends the logins of the former one', async () => {
    const tab = await visit()
    await expect(tab.getByText('和爸妈吃火锅')).toBeVisible()
    await renewAddress(operator)
    // Stands for the person looking at the tab again, which is when the page finds out that its
    // login has ended.
    await tab.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
    await expect(tab.getByText('请重新登录查看账本')).toBeVisible()
    await expect(tab.getByText('和爸妈吃火锅')).toHaveCount(0)
    // The old address itself is gone, too. The plain address in the same tab then shows papa's
    // ledger, and hers is no longer stored.
    expect((await tab.reload())!.status()).toBe(404)
    await tab.goto('/')
    await expect(tab.getByText('地铁')).toBeVisible()
    await expect.poll(() => countLedgers(tab)).toBe(1)
  })
})
