import { join } from 'node:path'
import type { Page } from '@playwright/test'
import Sqlite from 'better-sqlite3'
import { strToU8, zipSync } from 'fflate'
import { askServer, expect, openBook, PASSWORD, register, signIn, test, waitForWorker } from './household'
import { makeOperator } from './server'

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
  await expect(gallery.locator('header').getByText('600分')).toBeVisible()
  await gallery.getByRole('button', { name: '芝士奶酪' }).click()
  await phone.getByRole('button', { name: '立即兑换并佩戴' }).click()
  await expect(phone.getByText('不会重复扣除')).toBeVisible()
  // What is left would not do for another one.
  await expect(gallery.getByText('270分')).toBeVisible()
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

test('a skin is uploaded, let in, worn by somebody else on two devices, and taken down', async ({
  page: author,
  browser,
  server,
}) => {
  const open = async (options = {}) =>
    (await browser.newContext({ baseURL: server.address, ...options })).newPage()

  await register(author)
  await (await openGallery(author)).getByRole('button', { name: '进入工坊' }).click()
  const studio = author.getByRole('dialog', { name: '皮肤创作中心' })
  await studio
    .getByLabel('选择皮肤包')
    .setInputFiles('public/assets/skin-packs/cyanotype-herbarium-1.0.0.zip')
  await studio.getByRole('button', { name: '上传到我的作品' }).click()
  await expect(studio.getByText('已上传，仅自己可见')).toBeVisible()
  await studio.getByRole('button', { name: '我的云端作品 1' }).click()
  await studio.getByRole('button', { name: '蓝晒标本' }).click()
  await studio.getByRole('button', { name: '提交公开审核', exact: true }).click()
  await expect(studio.getByText('审核中')).toBeVisible()

  const operator = await open({ viewport: { width: 1280, height: 800 } })
  await operator.goto(makeOperator(server, 'lin', PASSWORD))
  await operator.getByLabel('管理邮箱 / 账号').fill('lin')
  await operator.getByLabel('登录密码').fill(PASSWORD)
  await operator.getByRole('button', { name: '安全登入' }).click()
  await operator.getByRole('button', { name: '个性装扮管理' }).first().click()
  await operator.getByRole('button', { name: '社区作品审核 1' }).click()
  await operator.getByRole('button', { name: '预览作品' }).click()
  await expect(operator.frameLocator('iframe').getByText('午间简餐')).toBeVisible()
  await expect(operator.getByRole('img', { name: '蓝晒标本背景预览' })).toBeVisible()
  await operator.getByRole('button', { name: '通过并公开' }).click()
  const work = operator.getByRole('region', { name: '社区作品审核' }).getByRole('listitem')
  await expect(work.getByText('已公开')).toBeVisible()

  const phone = await open()
  await register(phone, '13800138001')
  const gallery = await openGallery(phone)
  const card = gallery.getByRole('button', { name: '佩戴社区装扮 蓝晒标本' })
  await expect(card.getByRole('img')).toHaveJSProperty('naturalWidth', 1600)
  await card.click()
  await expect.poll(() => skinOf(phone)).toMatch(/^usr_/)
  const tablet = await open()
  await signIn(tablet, '13800138001')
  await expect.poll(() => skinOf(tablet)).toMatch(/^usr_/)

  await work.getByRole('button', { name: '审核 蓝晒标本' }).click()
  await work.getByRole('button', { name: '下架' }).click()
  await expect(work.getByText('已下架')).toBeVisible()
  for (const device of [phone, tablet]) {
    await device.reload()
    // The default one also shows until the chosen one has been checked.
    await expect.poll(() => device.evaluate(() => localStorage.cq_skin_theme)).toBe('amber_gold')
    expect(await skinOf(device)).toBe('amber_gold')
  }
})
