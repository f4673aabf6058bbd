/*
 * Drives the application in a browser and checks its screens in two demanding states: with type at
 * twice its size, and after a start without a network. The first test books one long amount, then
 * visits screen after screen in the same page and measures each with one shared helper.
 */
import type { Page } from '@playwright/test'
import { expect, record, register, test } from './household'

test('with type twice as large, every word of the home, the search, the budget, the bills and the charts finds room', async ({
  page,
}) => {
  await register(page)
  await record(page, { amount: '123456789.12', category: '购物', notes: '新家的家具和电器' })
  // The style belongs to the loaded document alone: a reload would drop it.
  await page.addStyleTag({ content: ':root { font-size: 200% }' })
  expect(await wordsBeyondEdge(page)).toEqual([])

  await page.getByTitle('全局搜索账单').click()
  await expect(page.getByText('已展示全部共 1 笔账单')).toBeVisible()
  expect(await wordsBeyondEdge(page)).toEqual([])
  await page.getByRole('button', { name: '取消' }).click()

  await page.getByRole('button', { name: '预算', exact: true }).click()
  await page.getByRole('button', { name: '设置总预算' }).last().click()
  await page.getByLabel('基准预算金额 (CNY)').fill('5000000')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('剩余预算')).toBeVisible()
  expect(await wordsBeyondEdge(page)).toEqual([])
  await page.getByRole('button', { name: '返回' }).click()

  await page.getByRole('button', { name: '账单', exact: true }).click()
  await expect(page.getByText('月度收支明细')).toBeVisible()
  expect(await wordsBeyondEdge(page)).toEqual([])
  await page.getByRole('button', { name: '返回' }).click()

  await page.getByRole('button', { name: '图表', exact: true }).click()
  await expect(page.getByText('支出排行榜')).toBeVisible()
  expect(await wordsBeyondEdge(page)).toEqual([])
})

const wordsBeyondEdge = (page: Page) =>
  page.evaluate(() => {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    const range = document.createRange()
    const beyond: string[] = []
    while (texts.nextNode()) {
      const text = texts.currentNode
      const isCutOnPurpose = text.parentElement!.closest('.truncate, [aria-hidden=true]')
      range.selectNodeContents(text)
      // The range measures the words and not their element, whose box may be wider. In a window
      // 400 wide, words that end at 412 are reported and words that end at 400 are not.
      if (!isCutOnPurpose && range.getBoundingClientRect().right > innerWidth) beyond.push(text.textContent!)
    }
    return beyond
  })

test('whoever opens the login without a network sees its companion', async ({ page, context }) => {
  await page.goto('/')
  // The page can load again offline only once a service worker controls it, so the network has to
  // stay until then.
  await expect.poll(() => page.evaluate(() => Boolean(navigator.serviceWorker.controller))).toBe(true)
  await context.setOffline(true)
  await page.reload()
  await expect(page.getByLabel('登录密码')).toBeVisible()
  const broken = () =>
    page.evaluate(() => [...document.images].filter((image) => !image.naturalWidth).map(({ src }) => src))
  // The width is 0 while an image still loads as well as after it failed, hence the polling.
  await expect.poll(broken).toEqual([])
})
