import { join } from 'node:path'
import type { Page } from '@playwright/test'
import Sqlite from 'better-sqlite3'
import { strToU8, zipSync } from 'fflate'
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

async function openGallery(page: Page) {
  await page.getByRole('button', { name: '我的', exact: true }).click()
  await page.getByRole('button', { name: '系统设置' }).first().click()
  await page.getByRole('button', { name: '个性装扮' }).click()
  return page.getByRole('dialog', { name: '个性装扮' })
}

test('a skin whose reply was lost is paid for once, worn on a second device, and theirs without a network', async ({
  page: phone,
  browser,
  server,
}) => {
  await register(phone)
  const database = new Sqlite(join(server.dataFolder, 'ledger.db'))
  database.exec(`INSERT INTO point_entries (user_id, kind, amount, reason, created_at)
    SELECT id, 'points', 600, '测试', '' FROM users`)
  database.close()

  let isLost = false
  await phone.route('**/exchange-points', async (route) => {
    if (isLost) return route.continue()
    isLost = true
    await route.fetch()
    await route.abort()
  })
  const gallery = await openGallery(phone)
  await expect(gallery.getByText('600分')).toBeVisible()
  await gallery.getByRole('button', { name: '芝士奶酪' }).click()
  await phone.getByRole('button', { name: '立即兑换并佩戴' }).click()
  await expect(phone.getByText('积分只扣一次')).toBeVisible()
  await phone.getByRole('button', { name: '我知道了' }).click()
  await phone.getByRole('button', { name: '立即兑换并佩戴' }).click()
  await expect(phone.getByText('兑换成功，已为您佩戴新装扮')).toBeVisible()
  await phone.getByRole('button', { name: '我知道了' }).click()
  await expect(gallery.getByText('270分')).toBeVisible()
  expect(await skinOf(phone)).toBe('cheese_bakery')

  const tablet = await (await browser.newContext()).newPage()
  await signIn(tablet)
  await expect.poll(() => skinOf(tablet)).toBe('cheese_bakery')
  const theirs = /芝士奶酪.*永久持有/
  await expect((await openGallery(tablet)).getByRole('button', { name: theirs })).toBeVisible()

  for (const device of [phone, tablet]) {
    await waitForWorker(device)
    await device.context().setOffline(true)
    await device.reload()
    const offline = await openGallery(device)
    await offline.getByRole('button', { name: '浅樱初雪' }).click()
    await offline.getByRole('button', { name: theirs }).click()
    expect(await skinOf(device)).toBe('cheese_bakery')
  }
})

/** What an author zips: a few colours, and a photo of the evening sky beside them. */
async function zipSkin(page: Page) {
  const photo = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 600 })
    const brush = canvas.getContext('2d')!
    const sky = brush.createLinearGradient(0, 0, 0, 600)
    for (const [place, colour] of [
      [0, '#1b2a6b'],
      [0.6, '#c2557a'],
      [1, '#ffb347'],
    ] as const)
      sky.addColorStop(place, colour)
    brush.fillStyle = sky
    brush.fillRect(0, 0, 1200, 600)
    brush.fillStyle = '#fff3d6'
    brush.arc(900, 330, 90, 0, 7)
    brush.fill()
    return canvas.toDataURL('image/jpeg').split(',')[1]!
  })
  const skin = {
    schema: 'hehe-skin/v1',
    manifest: {
      id: 'evening-sky',
      name: '晚霞',
      version: '1.0.0',
      author: '小禾',
      description: '阳台上拍的晚霞。',
      license: 'CC-BY-4.0',
    },
    theme: { isDark: true, headerBg: '#1b2a6b', headerBgImage: 'images/sky.jpg', tabActive: '#1b2a6b' },
    assets: {},
  }
  const files = { 'skin.json': strToU8(JSON.stringify(skin)), 'images/sky.jpg': Buffer.from(photo, 'base64') }
  return { name: 'evening.zip', mimeType: 'application/zip', buffer: Buffer.from(zipSync(files)) }
}

/** Notes in each page and frame what it asks of the server and of the device. */
function watchReach() {
  const reach: string[] = []
  Object.assign(window, { reach })
  const note = (object: object, name: string) => {
    const original = Reflect.get(object, name)
    Reflect.set(object, name, function (this: unknown, ...given: unknown[]) {
      reach.push(`${name} ${String(given[0])}`)
      return original.apply(this, given)
    })
  }
  for (const name of ['setItem', 'removeItem', 'clear']) note(Storage.prototype, name)
  note(IDBFactory.prototype, 'open')
  note(window, 'fetch')
  note(XMLHttpRequest.prototype, 'open')
}

test('a photo in a ZIP is tried on, installed, and worn after a start without a network', async ({
  page,
}) => {
  await page.addInitScript(watchReach)
  await register(page)
  await waitForWorker(page)
  const gallery = await openGallery(page)
  await gallery.getByRole('button', { name: '进入工坊' }).click()
  const studio = page.getByRole('dialog', { name: '皮肤创作中心' })
  const chooser = studio.getByLabel('选择皮肤包')

  await chooser.setInputFiles({
    name: 'a.zip',
    mimeType: 'application/zip',
    buffer: Buffer.from('no archive'),
  })
  await expect(studio.getByRole('alert')).toContainText('ZIP')
  await studio.getByRole('button', { name: '琉璃潮池背景' }).click()
  await studio.getByRole('button', { name: '预览此款' }).click()
  await expect(studio.getByText('已载入预览。安装前不会更改当前装扮。')).toBeVisible()
  expect(await skinOf(page)).toBe('amber_gold')

  await page.context().setOffline(true)
  await chooser.setInputFiles(await zipSkin(page))
  await expect(studio.getByText('预览已更新')).toBeVisible()
  const phone = page.frameLocator('iframe')
  await expect(phone.getByText('午间简餐')).toBeVisible()
  await expect(phone.locator('html')).toHaveAttribute('data-skin', 'preview')
  for (const [tab, sight] of [
    ['图表', '书籍'],
    ['资产', '储蓄账户'],
    ['我的', '皮肤体验官'],
  ] as const) {
    await phone.getByRole('button', { name: tab, exact: true }).click()
    await expect(phone.getByText(sight).first()).toBeVisible()
  }
  await phone.getByRole('button', { name: '记一笔' }).click()
  await expect(phone.getByText('这是皮肤示例预览')).toBeVisible()
  const frame = page.frames().find((one) => one.url().endsWith('/skin-preview.html'))!
  expect(await frame.evaluate(() => Reflect.get(window, 'reach'))).toEqual([])
  expect(await skinOf(page)).toBe('amber_gold')

  await studio.getByRole('button', { name: '仅在本机安装' }).click()
  await expect(studio.getByText('已在本机安装，可离线使用。')).toBeVisible()
  expect(await skinOf(page)).toMatch(/^local_/)
  await page.goBack()
  await expect(studio).toBeHidden()
  await expect(gallery.getByText('晚霞')).toBeVisible()
  await page.reload()
  await expect.poll(() => skinOf(page)).toMatch(/^local_/)
})
