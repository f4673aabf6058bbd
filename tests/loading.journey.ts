import { expect, register, test } from './household'

// The page worker would answer from its cache.
test.use({ serviceWorkers: 'block' })

test('a screen whose file did not come is asked for again under a fresh address', async ({ page }) => {
  await register(page)
  const asked: string[] = []
  await page.route(/\/assets\/ChartView-.*\.js/, (route) => {
    asked.push(route.request().url())
    return asked[0] === asked.at(-1) ? route.abort() : route.continue()
  })

  await page.getByRole('button', { name: '图表' }).click()

  await expect(page.getByText('支出排行榜')).toBeVisible()
  expect(new Set(asked).size).toBe(2)
})

test('without a network the screen says so and leads back to the ledger', async ({ page }) => {
  await register(page)
  await page.route(/\/assets\/ChartView-.*\.js/, (route) => route.abort())

  await page.getByRole('button', { name: '图表' }).click()
  await expect(page.getByText('功能加载失败，请检查网络后重新打开。')).toBeVisible()
  await page.getByRole('button', { name: '返回记账' }).click()

  await expect(page.getByText('本月还没有记账哦')).toBeVisible()
})

test('a page that was open over an update asks to be loaded again, and never in the middle of a record', async ({
  page,
}) => {
  await register(page)
  await page.route(/\/assets\/ChartView-.*\.js/, (route) => route.fulfill({ status: 404 }))

  await page.getByRole('button', { name: '图表' }).click()
  await expect(page.getByText('应用已经更新，请刷新页面。')).toBeVisible()
  const notice = page.getByText('新版本已准备好')
  await expect(notice).toBeHidden()
  await page.getByRole('button', { name: '返回', exact: true }).click()
  await expect(notice).toBeVisible()

  await page.getByTitle('记一笔').click()
  await expect(notice).toBeHidden()
  await page.getByRole('button', { name: '取消' }).click()
  await expect(notice).toBeVisible()
})

test('a page of the settings that did not come leads back to them', async ({ page }) => {
  await register(page)
  await page.route(/\/assets\/CalendarSettingsModal-.*\.js/, (route) => route.abort())
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '系统设置' }).last().click()
  await page.getByRole('button', { name: '日历设置' }).click()
  await page.getByRole('button', { name: '返回后重试' }).click()
  await expect(page.getByRole('dialog', { name: '设置', exact: true })).toBeVisible()
})

test('whoever has an old browser reads which versions will do', async ({ page }) => {
  await page.addInitScript(() => Reflect.deleteProperty(AbortSignal, 'timeout'))
  await page.goto('/', { waitUntil: 'commit' })
  await expect(page.getByText('请更新到 Chrome 108、Safari 16.4、Firefox 121 或更新的版本。')).toBeVisible()
})

test('whoever lets no page keep anything reads what to change', async ({ page }) => {
  // As Chrome and Safari answer while they block all cookies.
  await page.addInitScript(() => {
    Object.defineProperty(window, 'localStorage', {
      get() {
        throw new DOMException('The operation is insecure.', 'SecurityError')
      },
    })
  })
  await page.goto('/', { waitUntil: 'commit' })
  await expect(page.getByText('请在浏览器的设置里关闭“阻止所有 Cookie”')).toBeVisible()
})

test('a link is followed, though the file that can do it did not come at first', async ({ page }) => {
  await register(page)
  await page.route(/follow-links/, (route) => route.abort(), { times: 1 })
  await page.goto('/?modal=budget')
  await expect(page.getByRole('dialog', { name: /预算$/ })).toBeVisible({ timeout: 10_000 })
})
