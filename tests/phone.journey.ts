/*
 * Plays the part of an Android shell around the page: a bridge object passes notices and widget
 * data out to two lists in the test. These lists live outside the page, so they survive its reload
 * and would show a notice raised twice.
 */
import type { WidgetSnapshot } from '../src/link/widgets/widget-snapshot'
import { expect, record, register, test } from './household'

// Behind the worker, requests could be neither seen nor stopped here.
test.use({ serviceWorkers: 'block' })

test('a phone around the page raises each notice once, and its widgets follow every record', async ({
  page,
}) => {
  const raised: string[] = []
  const widgets: WidgetSnapshot[] = []
  await page.exposeFunction('raise', (title: string) => raised.push(title))
  await page.exposeFunction('show', (snapshot: string) => widgets.push(JSON.parse(snapshot)))
  // The bridge must be there before the application starts, and again after a reload; an init
  // script runs on each load.
  await page.addInitScript(() => {
    const { raise, show } = window as unknown as Record<string, (text: string) => void>
    window.AndroidBridge = { showPushNotification: raise, updateWidgetData: show }
  })
  const checked = () => page.waitForResponse(/notifications\/active/)

  await register(page)
  await record(page, { amount: '12.5', category: '餐饮' })
  await expect
    .poll(() => widgets.at(-1))
    .toMatchObject({ today_expense: '¥ 12.50', month_tx_count: '1笔流水' })
  await page.getByRole('button', { name: '资产', exact: true }).last().click()
  await record(page, { amount: '7', category: '餐饮' })
  // 12.50 + 7 = 19.50.
  await expect.poll(() => widgets.at(-1)?.month_expense).toBe('¥ 19.50')
  await expect.poll(() => raised).toEqual(['欢迎使用禾禾记账'])

  const again = checked()
  await page.reload()
  await (await again).finished()
  // A second check after the reload is awaited, so a repeated notice has had its chance before the
  // list is counted.
  await checked()
  expect(raised).toHaveLength(1)
})
