/*
 * Walks operators through the console: unlocking clear text and losing it again, deep links, the
 * books of one person, and the way back on a phone. Each test makes its operator through the
 * server, opens the link that comes with it to get past the entrance, and then signs in with the
 * password. Clear text needs a further unlock, which asks for the password the first time and for
 * a code after that. The first test is one long chain in which the secret read from the page feeds
 * the later steps.
 */
import type { Page } from '@playwright/test'
import { codeNow } from '../server/testing/code-now'
import { askServer, expect, hear, openSyncCenter, record, register, test } from './household'
import { makeOperator } from './server'

const PASSWORD = 'right horse'
const QUARTER = 15 * 60_000

test.use({ viewport: { width: 1280, height: 800 } })

/**
 * Fills in the login and presses the button without waiting for the outcome, since some callers
 * are then asked for a second factor. The caller has to await what should follow.
 */
async function signIn(page: Page, name: string) {
  await page.getByLabel('管理邮箱 / 账号').fill(name)
  await page.getByLabel('登录密码').fill(PASSWORD)
  await page.getByRole('button', { name: '安全登入' }).click()
}

test('an operator sees everything in clear for a quarter of an hour, and the next one nothing of it', async ({
  browser,
  page,
  server,
}) => {
  await test.step('a family keeps its books on the server', async () => {
    const family = await browser.newPage({ baseURL: server.address })
    await register(family)
    await record(family, { amount: '68', category: '餐饮', notes: '和爸妈吃火锅' })
    await openSyncCenter(family)
    await family.getByRole('button', { name: '立即手动对齐云端' }).click()
    await hear(family, '待同步队列已处理')
    await family.close()
  })

  // Has to come before the page is opened, so that its timers and dates run on the clock that the
  // test can move.
  await page.clock.install()
  const links = ['lin', 'wang'].map((name) => makeOperator(server, name, PASSWORD))
  await page.goto(links[0]!)
  await expect(page).toHaveURL(/\/admin-console\/$/)

  await test.step('the first unlock takes the password and gives a second factor', async () => {
    await signIn(page, 'lin')
    await page.getByRole('button', { name: '2FA 解锁' }).click()
    await page.getByLabel('输入您的登录密码').fill('a guess')
    await page.keyboard.press('Enter')
    await expect(page.getByRole('alert')).toContainText('密码')
    await page.getByLabel('输入您的登录密码').fill(PASSWORD)
    await page.keyboard.press('Enter')
  })
  // The secret is shown as eight groups of four characters. Without the spaces it is a string of
  // 32, as codeNow takes it below. It has to be read here, before the next press leaves this view.
  const secret = (await page.getByText(/^([A-Z2-7]{4} ?){8}$/).innerText()).replaceAll(' ', '')
  await page.getByRole('button', { name: '我已安全备份恢复码，进入明文大盘' }).click()
  await expect(page.getByText('2FA 特权已解锁')).toBeVisible()
  const records = page.getByRole('region', { name: '全站实时财务流水与风控审计动态' })
  // This shows the record in clear before the clock is moved. Without it, the missing amount
  // further down would prove nothing.
  await expect(records.getByRole('listitem')).toHaveText(/餐饮.*-CNY68\.00/)

  await test.step('it ends by the clock, also where nothing has ticked', async () => {
    // Time moves on in the browser only, not on the server, so the page has to lock itself. A jump
    // also fires a due timer at most once, as after a laptop was asleep.
    await page.clock.fastForward(QUARTER)
    await expect(page.getByText('隐私脱敏中')).toBeVisible()
    await expect(page.getByText('财务分析已锁定')).toBeVisible()
    // Counts instead of checking for hidden, as the amount must be gone from the page and not
    // merely out of sight.
    await expect(page.getByText('68.00')).toHaveCount(0)
  })

  await test.step('from then on the login and the unlock take a code', async () => {
    await page.reload()
    await signIn(page, 'lin')
    await page.getByLabel('动态码或恢复码').fill(codeNow(secret))
    await page.keyboard.press('Enter')
    await hear(page, '2FA 认证通过')
    await page.getByRole('button', { name: '2FA 解锁' }).click()
    await page.getByLabel('输入 6 位动态口令 或 8 位应急恢复码').fill(codeNow(secret))
    await page.keyboard.press('Enter')
    await expect(page.getByText('2FA 特权已解锁')).toBeVisible()
  })

  await test.step('a new password ends the login, and the next operator on the same page begins locked', async () => {
    // Making the same operator again with another password is what ends the running login.
    makeOperator(server, 'lin', 'another horse')
    // Nothing is pressed here: half a minute on, the page has to find out by itself that its login
    // is over.
    await page.clock.fastForward(30_000)
    await expect(page.getByText('管理员登录会话已过期，请重新登入')).toBeVisible()
    await page.getByRole('button', { name: '我知道了' }).click()
    // The pass belongs to the browser.
    const tab = await page.context().newPage()
    // The second operator's link is opened in another tab of the same context, while the login
    // happens on the first page. That page is not reloaded in between, so anything the first
    // operator unlocked would still show.
    await tab.goto(links[1]!)
    await expect(tab).toHaveURL(/\/admin-console\/$/)
    await signIn(page, 'wang')
    await expect(page.getByText('隐私脱敏中')).toBeVisible()
  })

  await page.getByRole('button', { name: '退出登录' }).click()
  await expect(page).toHaveURL(server.address + '/')
})

test('a link to a page of the console leads there from the ledger, too', async ({ page, server }) => {
  await page.goto(makeOperator(server, 'lin', PASSWORD))
  await expect(page).toHaveURL(/\/admin-console\/$/)
  // The path differs from the console's, so this is a real load of the ledger, which has to pass
  // the fragment on.
  await page.goto('/#backyard?tab=audit')
  await expect(page).toHaveURL(/\/admin-console\/#backyard\?tab=audit$/)
  await signIn(page, 'lin')
  const sidebar = page.getByRole('navigation', { name: '后台' })
  await expect(sidebar.locator('[aria-current=page]')).toHaveText('财务流水')
  await sidebar.getByRole('button', { name: '用户管理' }).click()
  await expect(page).toHaveURL(/#backyard\?tab=users&sub=users$/)

  await page.setViewportSize({ width: 900, height: 800 })
  const people = page.getByRole('table', { name: '用户' })
  // Waits until the table is filled. The measuring below runs once and does not retry.
  await expect(people.getByRole('row')).toHaveCount(2)
  // Measures the element around the table. On a window 900 wide the table may be pushed sideways
  // inside it, but it must not get a second scrollbar for going down.
  const scrolls = await people.locator('..').evaluate((around) => ({
    sideways: around.scrollWidth > around.clientWidth,
    down: around.scrollHeight > around.clientHeight,
  }))
  expect(scrolls).toEqual({ sideways: true, down: false })
})

test('an operator reads the month of a person, from the list and by its link', async ({
  browser,
  page,
  server,
}) => {
  const family = await browser.newPage({ baseURL: server.address })
  await register(family)
  // The sentence is sent as plain text. The server has to find the amount 23.5 and the category 交通
  // in it, which the checks below look for.
  await askServer(family, '/api/v1/quick-record', { text: '打车 23.5' })
  await family.close()

  await page.goto(makeOperator(server, 'lin', PASSWORD))
  await signIn(page, 'lin')
  await page.getByRole('navigation', { name: '后台' }).getByRole('button', { name: '用户管理' }).click()
  await page.getByRole('button', { name: '查看用户账本详情：138****8000' }).click()
  const records = page.getByRole('region', { name: '近期账单' })
  await expect(records.getByRole('listitem')).toContainText('交通')

  // The reload asks for the login again, and the address alone has to lead back to the same
  // person.
  await page.reload()
  await signIn(page, 'lin')
  await expect(page.getByRole('heading', { name: '138****8000' })).toBeVisible()
  await expect(records.getByRole('listitem')).toContainText('交通')
  // The category may be read while locked, the amount may not.
  await expect(page.getByText('23.50')).toHaveCount(0)

  await page.getByRole('main').getByRole('button', { name: '2FA 解锁' }).click()
  await page.getByLabel('输入您的登录密码').fill(PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: '我已安全备份恢复码，进入明文大盘' }).click()
  // The same list gains its amounts after the unlock, without being opened again.
  await expect(records.getByRole('listitem')).toContainText('-23.50')
  await expect(page.getByLabel('当前位置')).toContainText('13800138000')

  // A look at who shares their book, and back.
  await page.getByRole('button', { name: '账本多人协同授权' }).click()
  await page.getByRole('button', { name: '用户检索与账号' }).click()
  await page.getByRole('button', { name: '查看全部' }).click()
  const found = page.getByRole('table', { name: '审计流水' }).getByRole('row')
  await page.getByLabel('关键词搜索').fill('打车')
  await page.keyboard.press('Enter')
  await expect(found.filter({ hasText: '23.50' })).toHaveCount(1)
  await page.getByLabel('关键词搜索').fill('火锅')
  await page.keyboard.press('Enter')
  // A word that fits no record has to empty the table, so the row found before must not linger.
  await expect(page.getByText('未查询到符合条件的财务流水')).toBeVisible()
})

test('on a phone, back closes what was opened last, and a spent entrance leads to a new one', async ({
  page,
  server,
}) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await page.goto(makeOperator(server, 'lin', PASSWORD))
  await signIn(page, 'lin')
  // On this narrow screen the navigation is a dialog that has to be opened for each change of
  // page.
  const openPage = async (name: string) => {
    await page.getByRole('button', { name: '展开侧边导航' }).click()
    await page.getByRole('dialog', { name: '侧边导航' }).getByRole('button', { name }).click()
  }
  await openPage('财务流水')
  // Two pages are visited so that there is one to fall back to. If going back did more than close
  // a dialog, the address checked below would be another.
  await openPage('OpenAPI 与 PAT 令牌')
  const openAndGoBack = async (opener: string, name: string) => {
    const dialog = page.getByRole('dialog', { name })
    await page.getByRole('button', { name: opener }).click()
    await expect(dialog).toBeVisible()
    await page.goBack()
    await expect(dialog).toBeHidden()
  }
  await openAndGoBack('全平台中控 (全部账本)', '选择账本')
  await openAndGoBack('记一笔', '后台录入收支')
  await expect(page).toHaveURL(/tab=settings&sub=openapi$/)
  await expect(page.getByRole('heading', { name: 'OpenAPI' })).toBeVisible()

  // Changes the address from within, without a press in the navigation. Going back must still
  // close just the dialog.
  await page.evaluate(() => (location.hash = '#backyard?tab=audit'))
  await openAndGoBack('记一笔', '后台录入收支')
  await expect(page.getByRole('heading', { name: '全站财务流水审计' })).toBeVisible()

  // Without its cookies the browser has lost its pass. The page already open notices when it moves
  // on.
  await page.context().clearCookies()
  await openPage('用户管理')
  await expect(page).toHaveURL(/\/entrance-secret-key$/)
})
