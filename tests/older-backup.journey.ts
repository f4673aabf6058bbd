/*
 * Puts the server's data folder back to an earlier copy and checks that the devices fill the gap
 * from what they hold themselves. In the first test the account is in the copy but a login and
 * some records are not; in the second the account itself came later. Both follow the same order:
 * stop the server, copy the folder, start, go on recording, then stop, swap the folders and start
 * again. A browser with an empty storage signs in at the end, so what it shows must have come from
 * the server.
 */
import { cpSync, rmSync } from 'node:fs'
import type { Page } from '@playwright/test'
import {
  expect,
  fetchNews,
  fillLogin,
  fillRegistration,
  record,
  register,
  signIn,
  signInAgain,
  test,
} from './household'

const chip = (page: Page) => page.getByTitle('点击打开数据同步中心')
const entry = (page: Page, notes: string) => page.getByRole('listitem').filter({ hasText: notes })

test("the server's folder comes back from an older copy, and the phones bring back the rest", async ({
  browser,
  server,
}) => {
  const newPage = async () => (await browser.newContext()).newPage()
  const [phone, tablet] = [await newPage(), await newPage()]
  await register(phone)
  await record(phone, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(chip(phone)).toHaveText('已同步')

  const backup = `${server.dataFolder}-backup`
  // The server is down while its folder is copied, so no file changes halfway through the copy.
  await server.stop()
  cpSync(server.dataFolder, backup, { recursive: true })
  await server.start()

  // This login is not in the copy, nor is what follows.
  await signIn(tablet)
  await expect(entry(tablet, '火锅')).toBeVisible()
  await record(tablet, { amount: '18', category: '交通', notes: '地铁' })
  await record(phone, { amount: '25', category: '购物', notes: '雨伞' })
  // Both devices must have handed over their records first. The subway ride and the umbrella are
  // then known to the server and really get lost with its folder.
  for (const page of [phone, tablet]) await expect(chip(page)).toHaveText('已同步', { timeout: 30_000 })

  await server.stop()
  // Recorded while the server is down: this one has never been anywhere but on the phone.
  await record(phone, { amount: '6', category: '餐饮', notes: '豆浆' })
  // Copying into the existing folder would leave newer files lying between the old ones, so it is
  // removed first.
  rmSync(server.dataFolder, { recursive: true })
  cpSync(backup, server.dataFolder, { recursive: true })
  rmSync(backup, { recursive: true })
  await server.start()

  await expect(chip(tablet)).toHaveText('本机可记账 · 云连接需登录', { timeout: 60_000 })
  await signInAgain(tablet)
  await fillLogin(tablet)
  await fetchNews(tablet, entry(tablet, '豆浆'))
  await fetchNews(phone, entry(phone, '地铁'))

  const newcomer = await newPage()
  await signIn(newcomer)
  // Exactly one of each: the hot pot was in the copy and on both devices, and must not be doubled
  // by their sending things again.
  for (const notes of ['火锅', '雨伞', '地铁', '豆浆']) await expect(entry(newcomer, notes)).toHaveCount(1)
})

test('whoever registered after the backup registers again, and goes on with the ledger of their phone', async ({
  browser,
  server,
}) => {
  const phone = await (await browser.newContext()).newPage()
  const backup = `${server.dataFolder}-backup`
  await server.stop()
  cpSync(server.dataFolder, backup, { recursive: true })
  await server.start()
  await register(phone)
  await record(phone, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(chip(phone)).toHaveText('已同步')

  await server.stop()
  rmSync(server.dataFolder, { recursive: true })
  cpSync(backup, server.dataFolder, { recursive: true })
  rmSync(backup, { recursive: true })
  await server.start()

  await expect(chip(phone)).toHaveText('本机可记账 · 云连接需登录', { timeout: 60_000 })
  await signInAgain(phone)
  // The restored server has never heard of this account, so a login could not succeed; the number
  // is registered anew, and the record on the phone has to survive that.
  await fillRegistration(phone, '13800138000')
  await expect(entry(phone, '火锅')).toBeVisible()
  await expect(chip(phone)).toHaveText('已同步', { timeout: 30_000 })

  const tablet = await (await browser.newContext()).newPage()
  await signIn(tablet)
  await expect(entry(tablet, '火锅')).toHaveCount(1)
  await record(tablet, { amount: '6', category: '餐饮', notes: '豆浆' })
})
