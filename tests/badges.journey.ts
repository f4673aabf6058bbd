/*
 * One long journey about a badge worn on two devices. Seven daily records light it on the page,
 * and the tablet signs in and shows it. Then the tablet changes its badge offline while the page
 * changes it online, so that the tablet has to ask the person which one counts. At the end a reply
 * gets lost, and the retry must not take the tablet's own change for that of another device.
 */
import type { Page } from '@playwright/test'
import { expect, record, register, signIn, test } from './household'

// Behind the worker, requests could not be waited for here.
test.use({ serviceWorkers: 'block' })

const DAY = 24 * 60 * 60_000

async function openWall(page: Page) {
  await page.getByRole('button', { name: '我的', exact: true }).click()
  await page.getByRole('button', { name: '我的徽章' }).click()
}

/** Some people press everything twice. */
async function wear(page: Page, badge: string, place = '主勋位') {
  // Names are matched in part, so the full-width comma closes the badge's name and whatever
  // follows it may vary.
  await page.getByRole('button', { name: `${badge}，` }).click()
  await page.getByRole('dialog', { name: badge }).getByRole('button', { name: place }).dblclick()
}

/** The badge that shines in the first slot. */
const expectWorn = async (page: Page, badge: string) => {
  const tile = page.getByRole('listitem').filter({ hasText: badge })
  await expect(tile.getByText('佩戴中')).toBeVisible()
}

test('seven days light a badge, which is worn on both devices; when both change it, the person decides', async ({
  page,
  browser,
  server,
}) => {
  // Triples the time limit, for seven records and several syncs.
  test.slow()
  const today = Date.now()
  // The account is made on the first of the seven days, so no record is older than it.
  await page.clock.setFixedTime(today - 6 * DAY)
  await register(page)
  // From 6 down to 0 days ago makes seven days in a row, the last of them today. The tablet, which
  // keeps the real clock, therefore agrees on the date.
  for (let ago = 6; ago >= 0; ago--) {
    await page.clock.setFixedTime(today - ago * DAY)
    await record(page, { amount: '12', category: '餐饮', notes: '早餐' })
  }
  await openWall(page)
  await wear(page, '七天成习')
  await expectWorn(page, '七天成习')

  const elsewhere = await browser.newContext({ baseURL: server.address })
  const tablet = await elsewhere.newPage()
  await signIn(tablet)
  await expect(tablet.getByText('已同步')).toBeVisible()
  await openWall(tablet)
  await expectWorn(tablet, '七天成习')

  // Both rounds begin with two different badges. Taking the cloud's ends with the page's choice,
  // and keeping the device's own ends with the tablet's.
  for (const { here, there, choice, worn } of [
    { here: '三星连珠', there: '破冰之旅', choice: '采用云端佩戴', worn: '三星连珠' },
    { here: '雏鹰破晓', there: '破冰之旅', choice: '确认改为本机佩戴', worn: '破冰之旅' },
  ]) {
    await elsewhere.setOffline(true)
    await wear(tablet, there)
    // The page's change has to be accepted before the tablet is back online. In the other order
    // the tablet's would arrive first, and the tablet would have nothing to ask.
    const isTaken = page.waitForResponse((reply) => reply.request().method() === 'PUT' && reply.ok())
    await wear(page, here)
    await isTaken
    await elsewhere.setOffline(false)
    await expect(tablet.getByText('另一设备已调整佩戴')).toBeVisible()
    // Until the person decides, the tablet goes on showing its own choice.
    await expectWorn(tablet, there)
    await tablet.getByRole('button', { name: choice }).click()
    await expectWorn(tablet, worn)
    await expect(tablet.getByText('另一设备已调整佩戴')).toBeHidden()
  }

  // The server has taken the change, and only its reply got lost.
  await tablet.route('**/api/preferences?*', async (route) => {
    if (route.request().method() !== 'PUT') return route.continue()
    // The request is carried out, and then the page is told that it failed. The handler stays for
    // the retry: another PUT would lose its reply too, while reads pass.
    await route.fetch()
    await route.abort()
  })
  await wear(tablet, '七天成习')
  await expect(tablet.getByText('联网后可重试同步')).toBeVisible()
  await tablet.getByRole('button', { name: '重试佩戴同步' }).click()
  await expect(tablet.getByText('联网后可重试同步')).toBeHidden()
  await expect(tablet.getByText('另一设备已调整佩戴')).toBeHidden()
  await page.reload()
  await openWall(page)
  await expectWorn(page, '七天成习')
  await elsewhere.close()
})
