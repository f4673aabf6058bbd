/*
 * Walks through the settings screens and saves a picture of each, comparing them with nothing.
 */
import { expect, register, test } from './household'
test('pictures', async ({ page }) => {
  await register(page)
  await page.getByRole('button', { name: '我的', exact: true }).click()
  await page.getByRole('button', { name: '设置' }).click()
  const settings = page.getByRole('dialog', { name: '设置', exact: true })
  await page.waitForTimeout(500)
  await page.screenshot({ path: '/tmp/set/hub.png' })
  for (const name of ['更新日志', '关于 禾禾记账']) {
    await settings.getByRole('button', { name }).click()
    await page.waitForTimeout(700)
    await page.screenshot({ path: `/tmp/set/${name}.png` })
    await page.goBack()
    // One dialog left means the opened one has closed, so the next name can be clicked in the
    // settings.
    await expect(page.getByRole('dialog')).toHaveCount(1)
  }
  for (const key of ['help', 'appUpdate']) {
    // These two are opened through a flag on `window`, without a button.
    await page.evaluate((name) => ((window as any).__open[name] = true), key)
    await page.waitForTimeout(700)
    await page.screenshot({ path: `/tmp/set/${key}.png` })
    await page.goBack()
  }
})
