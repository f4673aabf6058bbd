/*
 * Takes an Android package from upload in the console to an upgrade on a phone. An operator
 * publishes it behind a password prompt, the QR code is read from a screenshot, and the address in
 * it serves two checks: a plain browser must download the same bytes, and the app's shell must be
 * told to install from the same address. The steps build on one another, from the uploaded bytes
 * to the address read from the picture.
 */
import { readFileSync } from 'node:fs'
import { strToU8, zipSync } from 'fflate'
import { putInShell, toldShell } from './android-shell'
import { expect, register, test } from './household'
import { readCode } from './read-code'
import { makeOperator } from './server'

const PASSWORD = 'right horse'
/**
 * A zip archive with a single manifest entry serves as the package. The same bytes are compared
 * with the download later.
 */
const PACKAGE = Buffer.from(zipSync({ 'AndroidManifest.xml': strToU8('…') }))

test('a package is uploaded, offered to phones, and fetched by its code', async ({
  browser,
  page,
  server,
}, info) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.goto(makeOperator(server, 'lin', PASSWORD))
  await page.getByLabel('管理邮箱 / 账号').fill('lin')
  await page.getByLabel('登录密码').fill(PASSWORD)
  await page.getByRole('button', { name: '安全登入' }).click()
  await page.getByRole('navigation', { name: '后台' }).getByRole('button', { name: '客户端分发构建' }).click()

  await test.step('it takes the unlock, and what was filled in stays', async () => {
    await page.getByRole('button', { name: '一键全自动全网发版' }).click()
    const dialog = page.getByRole('dialog', { name: '安装包发布' })
    await dialog.getByRole('button', { name: '已有 APK 安装包上传' }).click()
    // The two file inputs are told apart by their order in the dialog, package first and evidence
    // second. Swapping them there would send each file to the wrong place.
    const [apk, evidence] = await dialog.locator('input[type=file]').all()
    await apk!.setInputFiles({ name: 'hehe.apk', mimeType: '', buffer: PACKAGE })
    await evidence!.setInputFiles({ name: 'upgrade.json', mimeType: '', buffer: Buffer.from('{"a": 1}') })
    await expect(dialog.getByLabel('Build 整数版本代号')).toHaveValue('352')
    await dialog.getByLabel('版本更新标题').fill('年货清单')
    const publish = dialog.getByRole('button', { name: '上传并一键上架发布' })
    // This press leads to the password instead of publishing. The second press, after the unlock,
    // fills nothing in again, so it works only if the files and the title were kept.
    await publish.click()
    await page.getByLabel('输入您的登录密码').fill(PASSWORD)
    await page.keyboard.press('Enter')
    await page.getByRole('button', { name: '我已安全备份恢复码，进入明文大盘' }).click()
    await publish.click()
    await expect(page.getByText('APK 安装包上传并发布成功！')).toBeVisible()
    await page.getByRole('button', { name: '我知道了' }).click()
  })
  const release = page.getByRole('row', { name: '年货清单' }).filter({ hasText: 'Android' })
  await expect(release).toContainText('已上架')
  await expect(page.getByRole('navigation', { name: '后台' })).toContainText('v2.0.137')

  await release.getByRole('button', { name: '扫码下载分享' }).click()
  const picture = info.outputPath('code.png')
  await page.getByRole('img', { name: '安装包下载二维码' }).screenshot({ path: picture })
  // The code is looked for in the bottom 192 pixels of the screenshot, leaving out what stands
  // above it.
  const address = await readCode(page, picture, 192)

  await test.step('the code opens on a phone', async () => {
    const phone = await browser.newPage()
    // The wait begins before the page is opened, since the download starts during that navigation
    // and could be missed.
    const downloading = phone.waitForEvent('download')
    // A page that turns out to be a file is none.
    await phone.goto(address).catch(() => {})
    expect(readFileSync(await (await downloading).path())).toEqual(PACKAGE)
    await phone.close()
  })

  const phone = await browser.newPage({ baseURL: server.address })
  await putInShell(phone, { getDevicePlatform: 'android' })
  await register(phone)
  await phone.goto('/?modal=update')
  await expect(phone.getByRole('dialog', { name: '检查更新' })).toContainText('发现新版本 v2.0.137')
  await phone.getByRole('button', { name: '立即升级' }).click()
  // One call is expected, with the very address the code holds, so both ways of getting the
  // package lead to the same place.
  expect(await toldShell(phone, 'downloadAndInstallApk')).toEqual([`downloadAndInstallApk(${address})`])
  await phone.getByRole('button', { name: '历史日志' }).click()
  await expect(phone.getByRole('listitem').filter({ hasText: '年货清单' })).toContainText('最新版本')
})
