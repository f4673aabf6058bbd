/*
 * Follows a ledger that leaves a phone as a recovery package, is carried on elsewhere without a
 * login while the server is down, and is merged back later. The first phone exports the package,
 * the second adds, edits and deletes in a separate workspace and exports that, and the import
 * after the login brings the changes into the ledger. A tablet that signs in last shows what the
 * server really holds. The row counts after each stage depend on all the stages before.
 */
import type { Page } from '@playwright/test'
import { expect, fillLogin, openSyncCenter, record, register, signIn, test, waitForWorker } from './household'

const records = (page: Page) => page.getByRole('list', { name: '账单明细' }).getByRole('listitem')

/** Exports what `button` offers, and gives the path of the file. */
async function takeFile(page: Page, press: () => Promise<void>) {
  // The wait starts before the press, as a quick download could otherwise be missed.
  const download = page.waitForEvent('download')
  await press()
  return (await download).path()
}

test('whoever can not sign in keeps books on top of their package, and the ledger takes all of it once', async ({
  page,
  browser,
  server,
}) => {
  // The photo never leaves the first phone.
  await page.route('**/api/v1/attachments', (route) => route.abort())
  await register(page)
  await record(page, { amount: '68', category: '餐饮', notes: '火锅', photo: 'public/logo.png' })
  await page.getByRole('button', { name: '资产', exact: true }).click()
  await page.getByTitle('账户转账').click()
  const transfer = page.getByRole('dialog', { name: '账户转账' })
  await transfer.getByLabel('转出账户', { exact: true }).selectOption('微信')
  await transfer.getByLabel('转入账户', { exact: true }).selectOption('现金')
  await transfer.getByLabel('转账金额').fill('500')
  await transfer.getByRole('button', { name: '保存转账' }).click()
  await page.getByRole('button', { name: '我知道了' }).click()
  await page.getByRole('button', { name: '明细', exact: true }).click()
  // Records and transfer have been sent. The one item left is the photo, whose upload is cut off.
  await expect(page.getByTitle('点击打开数据同步中心')).toHaveText('1笔待处理')
  const centre = await openSyncCenter(page)
  await centre.getByRole('button', { name: '本机备份记录' }).click()
  const kept = await takeFile(page, () => centre.getByRole('button', { name: '导出离线恢复包' }).click())
  // Closes the page but not its context: Playwright deletes downloaded files together with the
  // context, and the next phone still needs this one.
  await page.close()

  // Another phone, and the server is down.
  const phone = await (await browser.newContext()).newPage()
  await phone.goto('/')
  // The application must be able to start from the worker before the server stops.
  await waitForWorker(phone)
  await server.stop()
  await phone.getByLabel('手机号或账号').fill('13800138000')
  await phone.getByLabel('登录密码').fill('whatever')
  await phone.getByRole('button', { name: '登 录' }).click()
  await phone.getByRole('button', { name: '我知道了' }).click()
  await phone.getByRole('button', { name: '离线恢复包（无需登录）' }).click()
  const recovery = phone.getByRole('dialog', { name: '离线恢复包', exact: true })

  // Serves both packages, the one from the first phone and later the one with the changes. The
  // consent has to be ticked before the material can be saved.
  async function keep(file: string) {
    await recovery.getByLabel('选择恢复包').setInputFiles(file)
    await recovery.getByText('我有权读取这些数据').click()
    await recovery.getByRole('button', { name: '确认保存恢复材料' }).click()
  }
  await keep(kept)
  await recovery.getByRole('button', { name: '打开离线工作区，继续记账' }).click()

  const workspace = phone.getByRole('dialog', { name: '离线隔离工作区' })
  const rows = workspace.getByRole('listitem')
  // One expense and the two sides of the transfer.
  await expect(rows).toHaveCount(3)
  await workspace.getByRole('button', { name: '在工作区记一笔' }).click()
  const form = phone.getByRole('dialog', { name: '在工作区记一笔' })
  await form.getByLabel('金额（CNY）').fill('12.5')
  await form.getByLabel('分类').selectOption('餐饮')
  await form.getByLabel('账户').selectOption('微信')
  await form.getByLabel('备注').fill('煎饼')
  await form.getByRole('button', { name: '保存到离线工作区' }).click()
  await expect(rows.filter({ hasText: '煎饼' })).toHaveText(/工作区新账.*-12\.50/)

  const hotpot = rows.filter({ hasText: '火锅' })
  await hotpot.getByRole('button').first().click()
  await hotpot.getByRole('button', { name: '查看凭证 1' }).click()
  // The server has never had this photo, so it can have come from the package alone.
  await expect(phone.getByRole('img', { name: '恢复材料中的本地凭证' })).toBeVisible()
  await phone.getByRole('button', { name: '关闭凭证' }).click()
  await hotpot.getByRole('button', { name: '编辑此账目' }).click()
  const editor = phone.getByRole('dialog', { name: '编辑工作区账目' })
  await editor.getByLabel('金额（CNY）').fill('86')
  await editor.getByRole('button', { name: '保存工作区修改' }).click()
  await expect(hotpot).toContainText('-86.00')

  const legs = rows.filter({ hasText: '500.00' })
  await expect(legs.filter({ hasText: '转出' })).toHaveCount(1)
  await expect(legs.filter({ hasText: '转入' })).toHaveCount(1)
  const leg = legs.first()
  await leg.getByRole('button').first().click()
  // Deleting one side of the transfer takes the other as well, and the question says so before it
  // is confirmed. With the new record there were 4 rows, so 2 remain.
  await leg.getByRole('button', { name: '删除此账目' }).click()
  await expect(leg).toContainText('及同批次另一边流水')
  await leg.getByRole('button', { name: '确认删除工作区账目' }).click()
  await expect(rows).toHaveCount(2)
  // One new record, one edit and one deletion make 3 operations, although the deletion removed two
  // rows.
  await expect(workspace).toContainText('工作区已保存 3 项新操作 · 当前账本可查看 2 笔')

  await workspace.getByRole('button', { name: '导出工作区恢复包（含全部修改）' }).click()
  const sheet = phone.getByRole('dialog', { name: '导出工作区恢复包' })
  const changed = await takeFile(phone, () => sheet.getByRole('button', { name: '导出工作区恢复包' }).click())
  await expect(workspace.getByRole('status')).toContainText('已导出含全部修改的恢复包')
  // One step back for each layer; the names just say which one closes.
  for (const _ of ['the workspace', 'the package', 'the page']) await phone.goBack()

  await server.start()
  await fillLogin(phone)
  // The server still has the state from before the workspace: the expense at its old amount and
  // both sides of the transfer.
  await expect(records(phone)).toHaveCount(3)
  await (await openSyncCenter(phone)).getByRole('button', { name: /^离线恢复包/ }).click()
  await keep(changed)
  await recovery.getByRole('button', { name: '联网核验', exact: true }).click()
  await recovery.getByRole('button', { name: '联网核验当前账本' }).click()
  const report = phone.getByRole('dialog', { name: '联网核验当前账本' })
  await report.getByText('我确认上述操作顺序').click()
  await report.getByRole('button', { name: '确认接续账目操作' }).click()
  await expect(report).toBeHidden()
  for (const _ of ['the package', 'the page', 'the centre']) await phone.goBack()
  // The workspace's changes applied once to 3 rows: one added, two removed. A second application
  // would show up as another 煎饼.
  await expect(records(phone)).toHaveCount(2)
  // All but the photo, which takes its time.
  await expect(phone.getByTitle('点击打开数据同步中心')).toHaveText('1笔待处理', { timeout: 30_000 })

  // A fresh context has nothing stored, so these rows and the amounts 12.50 and 86.00 come from
  // the server.
  const tablet = await (await browser.newContext()).newPage()
  await signIn(tablet)
  await expect(records(tablet)).toHaveCount(2)
  await expect(records(tablet).filter({ hasText: '煎饼' })).toContainText('-12.50')
  await expect(records(tablet).filter({ hasText: '火锅' })).toContainText('-86.00')
})
