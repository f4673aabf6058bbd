/*
 * Two journeys with the offline recovery package, each exported on one device and opened in a
 * fresh browser context. The first encrypts eleven records and reads them with the server stopped
 * and nobody signed in. The second brings back a photo whose upload was cut off, and so ends with
 * the network: check, restore, then upload. The downloaded file is all that passes directly from
 * one device to the other, so its path is taken before the server stops or the page closes.
 */
import { expect, openSyncCenter, record, register, signIn, test, waitForWorker } from './household'

const PACKAGE_PASSWORD = '一个只给备份用的很长的密码'

test('whoever has exported the ledger reads every record of it on another device, without a server', async ({
  page,
  browser,
  server,
}) => {
  await register(page)
  // Eleven records are one more than a page of the preview holds, so there is something to turn
  // to.
  for (let day = 1; day <= 11; day++) {
    await record(page, { amount: String(day), category: '餐饮', notes: `第 ${day} 顿` })
  }
  const centre = await openSyncCenter(page)
  await centre.getByRole('button', { name: '本机备份记录' }).click()
  await centre.getByText('用密码加密导出的恢复包').click()
  for (const field of ['恢复包密码', '再次输入密码']) await centre.getByLabel(field).fill(PACKAGE_PASSWORD)
  // The wait starts before the click and is awaited after it; begun later, it could miss the
  // event.
  const download = page.waitForEvent('download')
  await centre.getByRole('button', { name: '导出离线恢复包' }).click()
  // path() also waits until the download is complete.
  const file = await (await download).path()
  const started = page.getByRole('dialog', { name: '已发起下载' })
  await expect(started).toContainText('文件已用密码加密')
  await started.getByRole('button', { name: '我知道了' }).click()
  await centre.getByRole('button', { name: '本机备份记录' }).click()
  // A download that was started is not yet a backup. The notice goes when the person confirms that
  // the file is kept.
  await expect(centre).toContainText('尚无已确认保存的备份')
  await centre.getByRole('button', { name: '我已检查文件并确认保存' }).click()
  await expect(centre).not.toContainText('尚无已确认保存的备份')

  // What comes of a question at the end of the page is said where they can see it.
  await centre.getByRole('button', { name: '本机存储与完整恢复' }).click()
  await centre.getByRole('button', { name: '查询云端发送结果' }).click()
  await expect(centre.getByText('发送结果已核对')).toBeInViewport()

  // An automated browser is led to the packages unasked.
  const other = await (await browser.newContext()).newPage()
  await other.addInitScript(() => Object.defineProperty(navigator, 'webdriver', { value: false }))
  await other.goto('/')
  const entry = other.getByRole('button', { name: '离线恢复包（无需登录）' })
  await expect(other.getByRole('button', { name: '登 录' })).toBeVisible()
  // The entry stays out of sight until a login has failed for want of a server.
  await expect(entry).toBeHidden()
  // The worker has to be ready before the server stops, as nothing that the page loads later can
  // come from there.
  await waitForWorker(other)
  await server.stop()
  // Any account and password will do, since no server is left to check them.
  await other.getByLabel('手机号或账号').fill('13800138000')
  await other.getByLabel('登录密码').fill('whatever')
  await other.getByRole('button', { name: '登 录' }).click()
  await other.getByRole('button', { name: '我知道了' }).click()
  await entry.click()

  const recovery = other.getByRole('dialog', { name: '离线恢复包', exact: true })
  await recovery.getByLabel('选择恢复包').setInputFiles(file)
  // A wrong password must import nothing, and must leave the chosen file in place: the right one
  // is tried without choosing it again.
  await recovery.getByLabel('输入恢复包密码').fill('not the right one')
  await recovery.getByRole('button', { name: '解密并预览' }).click()
  await expect(recovery.getByRole('alert')).toContainText('密码不正确或加密文件已损坏，未导入任何数据')
  await recovery.getByLabel('输入恢复包密码').fill(PACKAGE_PASSWORD)
  await recovery.getByRole('button', { name: '解密并预览' }).click()

  const records = recovery.getByRole('listitem')
  await expect(records).toHaveCount(10)
  // The newest record comes first, so the page of ten begins with the eleventh meal.
  await expect(records.first()).toContainText(/第 11 顿.*-11\.00/)
  await recovery.getByRole('button', { name: '下一页' }).click()
  // One expected text also demands one item, so the second page holds the first meal and nothing
  // else.
  await expect(records).toHaveText(/第 1 顿.*-1\.00/)

  await recovery.getByText('我有权读取这些数据').click()
  await recovery.getByRole('button', { name: '确认保存恢复材料' }).click()
  await expect(recovery.getByRole('status')).toContainText('恢复材料已持久保存')
  // Going back closes the view of the package just saved. It is then opened again from its entry,
  // which proves that it was kept.
  await other.goBack()
  await recovery.getByRole('button', { name: /11 条流水/ }).click()
  await expect(records).toHaveCount(10)
  // One step back for each layer; the two words just name what is left.
  for (const _ of ['the package', 'the page']) await other.goBack()
  await expect(recovery).toBeHidden()
  await expect(other.getByRole('button', { name: '登 录' })).toBeVisible()
})

test('a photo that never left the lost phone comes back from its package', async ({ page, browser }) => {
  // Each upload from this page fails, so the photo exists on this device alone. The other phone
  // has its own context and is not affected.
  await page.route('**/api/v1/attachments', (route) => route.abort())
  await register(page)
  await record(page, { amount: '68', category: '餐饮', notes: '火锅', photo: 'public/logo.png' })
  // The record is there, and the photo waits.
  await expect(page.getByTitle('点击打开数据同步中心')).toHaveText('1笔待处理')
  const centre = await openSyncCenter(page)
  await centre.getByRole('button', { name: '本机备份记录' }).click()
  const download = page.waitForEvent('download')
  // No password is set this time, so the import below asks for none.
  await centre.getByRole('button', { name: '导出离线恢复包' }).click()
  const file = await (await download).path()
  await page.close()

  const phone = await (await browser.newContext()).newPage()
  await signIn(phone)
  // The record itself had reached the server; just its photo is missing here.
  await expect(phone.getByRole('button', { name: '火锅', exact: true })).toBeVisible()
  await (await openSyncCenter(phone)).getByRole('button', { name: /^离线恢复包/ }).click()
  const recovery = phone.getByRole('dialog', { name: '离线恢复包', exact: true })
  await recovery.getByLabel('选择恢复包').setInputFiles(file)
  await recovery.getByText('我有权读取这些数据').click()
  await recovery.getByRole('button', { name: '确认保存恢复材料' }).click()
  await recovery.getByRole('button', { name: '联网核验', exact: true }).click()
  await recovery.getByRole('button', { name: '联网核验历史凭证' }).click()
  const report = phone.getByRole('dialog', { name: '联网核验历史凭证' })
  await expect(report.getByRole('definition').first()).toHaveText('1 个')
  await report.getByText('我确认仅恢复上述历史文件').click()
  await report.getByRole('button', { name: '确认恢复历史凭证' }).click()
  await expect(recovery.getByRole('status')).toContainText('已恢复 1 个历史凭证文件')
  // It is sent with the next start at the latest.
  const upload = phone.waitForResponse('**/api/v1/attachments')
  await phone.reload()
  expect((await upload).ok()).toBe(true)
})
