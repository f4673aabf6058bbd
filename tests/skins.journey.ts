import type { Page } from '@playwright/test'
import { askServer, expect, openBook, register, signIn, test, waitForWorker } from './household'

const skinOf = (page: Page) => page.locator('html').getAttribute('data-skin')

test('a skin goes with its person to another device, into another book and through a start without a network', async ({
  page: phone,
  browser,
}) => {
  await register(phone)
  await askServer(phone, '/api/skins/cherry/apply', {})

  const tablet = await (await browser.newContext()).newPage()
  await signIn(tablet)
  await expect.poll(() => skinOf(tablet)).toBe('cherry')

  await openBook(tablet, 'JPY')
  await askServer(phone, '/api/skins/matcha/apply', {})
  await tablet.reload()
  await expect.poll(() => skinOf(tablet)).toBe('matcha')

  await waitForWorker(tablet)
  await tablet.context().setOffline(true)
  await tablet.reload()
  await expect(tablet.getByTitle('记一笔')).toBeVisible()
  expect(await skinOf(tablet)).toBe('matcha')
})
