/*
 * Checks what a browser shows and accepts when its tab has no login, when the network is gone, and
 * when several tabs are open side by side. The tabs of one test share a context and with it the
 * storage of the device, while a login in an ordinary tab does not pass to the next. `keepBooks`
 * and `typeBesideAnotherTab` prepare the two starting points, and the tests then differ in who
 * signs in and where. The last test covers the installed application, whose login does outlast its
 * page and is shared.
 */
import type { BrowserContext, Page } from '@playwright/test'
import {
  expect,
  fillLogin,
  fillRegistration,
  record,
  register,
  signInAgain,
  test,
  waitForWorker,
} from './household'

const chip = (page: Page) => page.getByTitle('点击打开数据同步中心')
const tabBar = (page: Page) => page.getByRole('navigation', { name: '主页面导航' })
const LOGIN_WANTED = '本机可记账 · 云连接需登录'

/** A phone that has kept books for a while: whatever a start without a network needs is there. */
async function keepBooks(page: Page) {
  // The wait is set up before registering, because the request may come at any moment after it. It
  // is awaited further down: closing the page before these sums have arrived would leave the next
  // start without them.
  const sums = page.waitForEvent('requestfinished', (request) => /financial-checkpoint/.test(request.url()))
  await register(page)
  await record(page, { type: '收入', amount: '8000', category: '工资' })
  await record(page, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(chip(page)).toHaveText('已同步')
  await sums
  await waitForWorker(page)
}

// One test for each case; the expectations are the same, because the figures must not depend on
// the network.
for (const network of ['with', 'without']) {
  test(`a new tab ${network} a network shows every figure and records before anybody signs in`, async ({
    page,
    context,
  }) => {
    await keepBooks(page)
    // The login goes with this tab, while the records stay in the storage of the context.
    await page.close()
    await context.setOffline(network === 'without')
    const tab = await context.newPage()
    await tab.goto('/')
    await expect(chip(tab)).toHaveText(LOGIN_WANTED)
    await record(tab, { amount: '12', category: '交通', notes: '打车' })

    const today = tab.getByRole('list', { name: '账单明细' })
    // Salary, hot pot and taxi. The last was recorded without a login and counts at once: 68 + 12
    // = 80 spent.
    await expect(today.getByRole('listitem')).toHaveCount(3)
    await expect(today).toContainText('支出: 80.00')

    await tabBar(tab).getByRole('button', { name: '资产', exact: true }).click()
    // 8000 - 68 - 12 = 7920, so the balance includes the new record as well.
    await expect(tab.getByRole('listitem').filter({ hasText: '微信' })).toContainText('7,920.00')
    await tabBar(tab).getByRole('button', { name: '明细', exact: true }).click()

    await tab.getByRole('button', { name: '预算', exact: true }).click()
    const budget = tab.getByRole('dialog')
    await expect(budget.getByText('本月支出').locator('..')).toContainText('80.00')
    await tab.getByRole('button', { name: '返回' }).click()

    await tab.getByTitle('全局搜索账单').click()
    await expect(tab.getByRole('dialog')).toContainText('2笔支出: 80.00')
    await tab.keyboard.press('Escape')

    await tab.getByTitle('预算日历大盘').click()
    await expect(tab.getByRole('dialog').getByRole('button', { pressed: true })).toContainText('-80')
  })
}

/** Two tabs of one browser: a record is half typed in the first, and the second one has no login. */
async function typeBesideAnotherTab(page: Page) {
  await register(page)
  await record(page, { amount: '25', category: '购物', notes: '纸巾' })
  const other = await page.context().newPage()
  await other.goto('/')
  await expect(chip(other)).toHaveText(LOGIN_WANTED)

  await page.getByTitle('记一笔').click()
  const keypad = page.getByRole('dialog', { name: '记一笔' })
  await keypad.getByPlaceholder('点击填写备注').fill('火锅')
  for (const key of '68') await keypad.getByRole('button', { name: key, exact: true }).click()
  // This stops at the login form. The caller decides whether the same person or another one fills
  // it in.
  await signInAgain(other)
  return { other, keypad }
}

test('a half typed record can be saved after the same person has signed in in another tab', async ({
  page,
}) => {
  const { other, keypad } = await typeBesideAnotherTab(page)
  await fillLogin(other)
  await expect(chip(other)).toHaveText('已同步')

  await keypad.getByRole('button', { name: '完成', exact: true }).click()
  await expect(page.getByRole('listitem').filter({ hasText: '火锅' })).toContainText('-68.00')
  // The login in the other tab has ended the one here. The record is saved on the device all the
  // same, and the other tab, which does have a login, takes it over and syncs it.
  await expect(chip(page)).toHaveText(LOGIN_WANTED)
  await expect(other.getByRole('listitem')).toHaveCount(2)
  await expect(chip(other)).toHaveText('已同步')
})

test('nothing of the first person stays on any screen when another one signs in', async ({ page }) => {
  const { other, keypad } = await typeBesideAnotherTab(page)
  await fillRegistration(other, '13900139000')

  for (const tab of [page, other]) {
    await expect(tab.getByText('本月还没有记账哦')).toBeVisible()
    await expect(tab.getByText('纸巾')).toHaveCount(0)
  }
  // The open keypad has to go too, and when it is opened again its note is empty: a draft must not
  // pass from one person to the next.
  await expect(keypad).toHaveCount(0)
  await page.getByTitle('记一笔').click()
  await expect(keypad.getByPlaceholder('点击填写备注')).toHaveValue('')
  await keypad.getByRole('button', { name: '取消' }).click()

  await signInAgain(page)
  await fillLogin(page)
  // The paper towels come back, but not the hot pot, which was typed and never saved.
  await expect(page.getByRole('listitem')).toHaveCount(1)
  await expect(other.getByRole('listitem')).toContainText('纸巾')
})

/** Opens the application as a phone does from its home screen. */
async function openInstalled(context: BrowserContext) {
  const application = await context.newPage()
  // The script runs before those of the page, so the application finds itself installed from its
  // very first look.
  await application.addInitScript(() => Object.assign(navigator, { standalone: true }))
  await application.goto('/')
  return application
}

test('the installed application stays signed in, and a login in a tab beside it does not end that', async ({
  context,
}) => {
  const first = await openInstalled(context)
  await fillRegistration(first, '13800138000')
  await expect(chip(first)).toHaveText('已同步')
  await first.close()

  const application = await openInstalled(context)
  await expect(chip(application)).toHaveText('已同步')
  const tab = await context.newPage()
  await tab.goto('/')
  // Beside the installed application even an ordinary tab starts signed in.
  await expect(chip(tab)).toHaveText('已同步')

  // Makes the tab ask for the login again, although the present one still works. Afterwards both
  // pages must be able to record and sync.
  await tab.evaluate(() => dispatchEvent(new Event('auth:reauthenticate')))
  await fillLogin(tab)
  for (const page of [application, tab]) {
    await record(page, { amount: '68', category: '餐饮' })
    await expect(chip(page)).toHaveText('已同步')
  }

  await tabBar(tab).getByRole('button', { name: '我的' }).click()
  await tab.getByRole('button', { name: '退出登录' }).click()
  await tab.getByRole('button', { name: '退出', exact: true }).click()
  await expect(application.getByText('登录后查看账本')).toBeVisible()
  // Databases belong to the whole origin, so the application's page can tell whether signing out
  // in the tab removed this one.
  const databases = await application.evaluate(() => indexedDB.databases())
  expect(databases.map(({ name }) => name)).not.toContain('cq_sealed_text')
})
