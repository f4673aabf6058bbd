/*
 * Tries the ways into the console: no token, a wrong one, one sent without a network, the
 * operator's link, and a deep link that passes through the entrance. The token must not stay in
 * the browser's history, and the wanted page must survive the detour.
 */
import { expect, test } from './household'
import { makeOperator } from './server'

test('the link of an operator opens the console, and its token stays nowhere', async ({ page, server }) => {
  const link = makeOperator(server, 'lin', 'right horse')
  const token = link.split('token=')[1]!
  await page.goto('/admin-console/')
  await expect(page).toHaveURL(/\/entrance-secret-key$/)

  const field = page.getByLabel('入口令牌')
  await field.fill('a guess')
  await page.getByRole('button', { name: '继续' }).click()
  await expect(page.getByRole('status')).toHaveText('入口令牌无效，请核对后重试。')
  await expect(field).toBeFocused()
  await expect(field).toHaveValue('')

  await page.context().setOffline(true)
  await field.fill(token)
  await field.press('Enter')
  // A lost connection must not read like a wrong token.
  await expect(page.getByRole('status')).toHaveText('连接失败，请稍后再试。')
  await page.context().setOffline(false)

  // Pasted over the address of the page that is already open.
  await page.goto(link)
  await expect(page).toHaveURL(/\/admin-console\/$/)
  await page.goBack()
  // Going back would show the token if the link had stayed in the history.
  expect(page.url()).not.toContain(token)

  await page.goto(link)
  await expect(page).toHaveURL(/\/admin-console\/$/)

  // A link into the console leads there also by way of the entrance.
  await page.context().clearCookies()
  // Leaves the console first. From there the next address would differ in its fragment alone, and
  // the browser would not load the page again.
  await page.goto('/')
  await page.goto('/admin-console/#backyard?tab=audit')
  await field.fill(token)
  await field.press('Enter')
  await expect(page).toHaveURL(/\/admin-console\/#backyard\?tab=audit$/)
})
