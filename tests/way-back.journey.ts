/*
 * Checks that going back takes one step at a time, whether by the browser, the phone's own button
 * or a swipe from the edge: dialogs close first, then the tabs return in reverse order. WAYS_BACK
 * holds the three ways as functions of a page, and a loop runs the same journey with each. The
 * other tests look at the borders of this: the swipe's after-effect, an empty history, drags that
 * belong to a calendar or a chart, and signing out.
 */
import type { Page } from '@playwright/test'
import { expect, record, register, signIn, test } from './household'

test.use({ hasTouch: true })

const WAYS_BACK = {
  'the button of the browser': (page: Page) => page.evaluate(() => history.back()),
  'the button of a phone': (page: Page) => page.evaluate(() => void window.__handleNativeBack!()),
  'a swipe from the edge': (page: Page) => swipe(page, [10, 400], [310, 410]),
}

/**
 * Sends raw touch events, one start, ten moves and one end, in viewport coordinates. From [10,
 * 400] to [310, 410] x goes 40, 70 and so on up to 310, while y is 410 from the first move. With
 * 20 ms a part the whole swipe lasts 220 ms by its timestamps.
 */
async function swipe(page: Page, from: [x: number, y: number], to: [x: number, y: number]) {
  const screen = await page.context().newCDPSession(page)
  // A finger takes 20 ms for each part, however long a busy machine takes to tell of it.
  let timestamp = Date.now() / 1000
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', point?: [x: number, y: number]) =>
    screen.send('Input.dispatchTouchEvent', {
      type,
      timestamp: (timestamp += 0.02),
      touchPoints: point ? [{ x: point[0], y: point[1] }] : [],
    })
  await touch('touchStart', from)
  for (let part = 1; part <= 10; part++) {
    await touch('touchMove', [from[0] + ((to[0] - from[0]) * part) / 10, to[1]])
  }
  await touch('touchEnd')
}

const tabsOf = (page: Page) => page.getByRole('navigation', { name: '主页面导航' })

for (const [way, goBack] of Object.entries(WAYS_BACK)) {
  test(`${way} closes what was opened last, then returns through the tabs`, async ({ page }) => {
    await register(page)
    const tabs = tabsOf(page)
    await tabs.getByRole('button', { name: '资产' }).click()
    await tabs.getByRole('button', { name: '我的' }).click()
    await page.getByRole('button', { name: '定时记账' }).click()
    await page.keyboard.press('Control+n')
    await page.getByPlaceholder('点击填写备注').fill('火锅')
    await page.getByTitle(/点击切换扣款账户/).click()

    const dialogs = page.getByRole('dialog')
    // The schedule, the new record and the account picker lie on top of each other. Each way back
    // may take away one of them: 3, 2, 1, 0.
    await expect(dialogs).toHaveCount(3)
    for (const left of [2, 1]) {
      await goBack(page)
      await expect(dialogs).toHaveCount(left)
    }
    // The dialog opened first is the last one left, so they were closed in reverse order.
    await expect(dialogs).toHaveAccessibleName('定时记账')
    await goBack(page)
    await expect(dialogs).toHaveCount(0)
    for (const tab of ['资产', '明细']) {
      await goBack(page)
      await expect(tabs.locator('[aria-current=page]')).toHaveText(tab)
    }
    // Each time it was one step, and the page is still there.
    await page.getByTitle('记一笔').click()
    await expect(dialogs).toHaveCount(1)
  })
}

test('after a swipe the button leads back, too, whatever becomes of the clock', async ({ page }) => {
  await register(page)
  const tabs = tabsOf(page)
  for (const tab of ['图表', '资产', '我的']) await tabs.getByRole('button', { name: tab }).click()
  await WAYS_BACK['a swipe from the edge'](page)
  await expect(tabs.locator('[aria-current=page]')).toHaveText('资产')
  await page.evaluate(() => {
    const now = Date.now
    // Sets the wall clock back by a day. Anything that measured the time since the swipe with
    // Date.now would then wait for a day.
    Date.now = () => now() - 86_400_000
  })
  // For a moment, a step of the browser belongs to the swipe.
  const swiped = await page.evaluate(() => performance.now())
  // performance.now does not follow the changed Date.now, so this pause is real: more than 800 ms
  // after the swipe.
  await page.waitForFunction((since) => performance.now() - since > 800, swiped)
  await WAYS_BACK['the button of the browser'](page)
  await expect(tabs.locator('[aria-current=page]')).toHaveText('图表')
})

test('when nothing is left to close, the page can be left', async ({ page }) => {
  await register(page)
  await page.getByTitle('记一笔').click()
  await page.getByRole('button', { name: '取消' }).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // False tells the caller that there was nothing to close. The cancelled dialog must not leave a
  // step in the history either, or the next back would stay on the page.
  expect(await page.evaluate(() => window.__handleNativeBack!())).toBe(false)
  await page.evaluate(() => history.back())
  await expect(page).toHaveURL('about:blank')
})

test('a drag over the calendar turns its month, one beside it leads back', async ({ page }) => {
  await register(page)
  await page.getByRole('button', { name: '记账日历' }).click()
  const calendar = page.getByRole('dialog', { name: '预算日历' })
  const month = calendar.getByRole('button', { name: /年\d+月/ })
  const shown = await month.textContent()
  const { x, y } = (await calendar.getByRole('button', { pressed: true }).boundingBox())!
  // Starts on the chosen day, inside the calendar, and turns the month. The second swipe starts
  // lower down, at [100, 700], and has to close the dialog instead.
  await swipe(page, [x, y], [x + 150, y])
  await expect(month).not.toHaveText(shown!)
  await swipe(page, [100, 700], [250, 700])
  await expect(calendar).toBeHidden()
})

test('a finger that follows a curve stays on its page', async ({ page }) => {
  await register(page)
  await record(page, { amount: '68', category: '餐饮', notes: '火锅' })
  await page.getByRole('button', { name: '账单', exact: true }).click()
  const month = page.getByRole('button', { name: /月支出 68\.00/ })
  await month.click()
  const report = page.getByRole('dialog', { name: /财务账单/ })
  const curve = report.locator('section', { hasText: '每日支出波动趋势' }).locator('svg').last()
  // boundingBox counts from the viewport, as the touch events do, so the curve has to be scrolled
  // into view before it is measured.
  await curve.scrollIntoViewIfNeeded()
  const { x, y } = (await curve.boundingBox())!
  await swipe(page, [x + 100, y + 40], [x + 250, y + 40])
  // Beside it, the same movement leads back, and no further than to the list.
  await swipe(page, [x + 100, 150], [x + 250, 150])
  await expect(report).toBeHidden()
  // This button is in the list behind the report. Had both swipes led back, the page would have
  // gone past the list.
  await month.click()
  await expect(report).toBeVisible()
})

test('whoever signs out finds the ledger again after the next login', async ({ page }) => {
  await register(page)
  await record(page, { amount: '68', category: '餐饮', notes: '火锅' })
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '退出登录' }).click()
  await page.getByRole('button', { name: '退出', exact: true }).click()
  await expect(page.getByRole('dialog', { name: '账号密码登录' })).toBeVisible()
  await expect(page.getByText('火锅')).toHaveCount(0)
  await signIn(page)
  await expect(page.getByRole('listitem')).toContainText('火锅')
})
