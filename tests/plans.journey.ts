/*
 * Checks that a monthly plan due today becomes one expense record, even when several tabs or
 * devices could each book it. Both tests register, create the plan through planRent and then call
 * comeBack, whose visibility event sets off the booking. The first test works with a duplicated
 * tab, reloads and a deletion. The second cuts one device off the network while another books the
 * same plan, then reconnects it and expects both to agree.
 */
import type { Page } from '@playwright/test'
import { duplicateTab, expect, hear, register, signIn, test } from './household'

// Behind the worker, requests could not be waited for here.
test.use({ serviceWorkers: 'block' })

/**
 * The plan takes a day of the month, so this yields a bare number such as 17, reckoned in Shanghai
 * wherever the test runs.
 */
const TODAY = new Intl.DateTimeFormat('en', { day: 'numeric', timeZone: 'Asia/Shanghai' })
const NOTICE = '定时记账自动入账'

/** The month's rent, due today. Done when the server has the plan. */
async function planRent(page: Page) {
  // The wait starts before the first click and is awaited after saving. Started later, it could
  // miss a quick answer and hang until the timeout.
  const sent = page.waitForResponse(
    (reply) => reply.request().method() === 'PUT' && reply.url().includes('/scheduled-plans'),
  )
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '定时记账' }).click()
  await page.getByRole('button', { name: '+ 新建计划' }).click()
  const editor = page.getByRole('dialog', { name: '新建定时计划' })
  await editor.getByLabel('计划名称').fill('每月房租')
  await editor.getByLabel('定期金额 (¥)').fill('4500')
  await editor.getByLabel('执行日期').fill(TODAY.format())
  await editor.getByRole('button', { name: '保存计划' }).click()
  await expect(page.getByText('周期记账计划 (1)')).toBeVisible()
  await sent
  await page.getByRole('button', { name: '返回' }).click()
  await page.getByRole('button', { name: '明细', exact: true }).click()
}

/** What a page hears when someone comes back to it. */
const comeBack = (page: Page) =>
  page.evaluate(() => void document.dispatchEvent(new Event('visibilitychange')))

/**
 * The suffix in brackets marks a record the plan has booked, so the plan itself, which bears the
 * shorter name, is not counted.
 */
const rents = (page: Page) => page.getByRole('listitem').filter({ hasText: '每月房租 (定时计划执行)' })

test('a monthly plan books the rent by itself, once, whatever one does with the tab', async ({
  page,
  context,
}) => {
  await register(page)
  await planRent(page)
  await expect(rents(page)).toHaveCount(0)

  await comeBack(page)
  await expect(page.getByRole('dialog')).toContainText(NOTICE)
  await page.getByRole('button', { name: '我知道了' }).click()
  await expect(rents(page)).toContainText('-4,500.00')

  const twin = await duplicateTab(page, context)
  await expect(rents(twin)).toHaveCount(1)
  await Promise.all([page.reload(), twin.reload()])
  // Three events at nearly the same moment, two of them in one tab, give both tabs a chance to
  // book again. The count must stay at 1.
  await Promise.all([comeBack(page), comeBack(twin), comeBack(page)])
  for (const tab of [page, twin]) {
    await expect(rents(tab)).toHaveCount(1)
    await expect(tab.getByText(NOTICE)).toBeHidden()
  }

  // Whoever deletes the record does not want it back.
  await rents(page).getByTitle('删除该笔记账').click()
  await page.getByRole('button', { name: '确认删除' }).click()
  await hear(page, '已安全删除')
  await page.reload()
  await expect(page.getByText('本月还没有记账哦')).toBeVisible()
  await comeBack(page)
  await expect(rents(page)).toHaveCount(0)
})

test('two devices that do not hear of each other book the same plan once', async ({
  page,
  context,
  browser,
  baseURL,
}) => {
  await register(page)
  await planRent(page)
  // Offline holds for the whole browser context, so this device books without the server hearing
  // of it.
  await context.setOffline(true)
  await comeBack(page)
  await expect(page.getByRole('dialog')).toContainText(NOTICE)
  await page.getByRole('button', { name: '我知道了' }).click()

  // A new context has its own storage and cookies, which makes it a separate device and not
  // another tab.
  const openDevice = async () => (await browser.newContext({ baseURL })).newPage()
  const other = await openDevice()
  await signIn(other)
  await expect(other.getByRole('dialog')).toContainText(NOTICE)
  await other.getByRole('button', { name: '我知道了' }).click()
  await context.setOffline(false)

  for (const tab of [page, other]) {
    await expect(tab.getByText('已同步')).toBeVisible()
    await expect(rents(tab)).toHaveCount(1)
    await expect(tab.getByRole('list', { name: '账单明细' })).toContainText('支出: 4,500.00')
  }

  // Whoever hears of it in time has nothing to tell.
  const third = await openDevice()
  await signIn(third)
  // An absent notice counts as hidden, so the next check could pass too early. Waiting for the
  // plan's status to be stored makes it mean something.
  await expect.poll(() => third.evaluate(() => JSON.stringify(localStorage))).toContain('cq_plan_status:')
  await expect(third.getByText(NOTICE)).toBeHidden()
  await expect(rents(third)).toHaveCount(1)
})
