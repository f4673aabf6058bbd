/*
 * Plants records of the old form in a browser, exports them as a file, and restores them through
 * the recovery dialog in two tabs at once. The server is cut off during both confirmations, so the
 * tabs must agree through what the device itself keeps. Once the connection is back the records
 * are synced, and a second browser with an empty storage reads the exported file and finds them
 * already there. The helpers below the test walk the dialog: `openRecovery` goes as far as the
 * choice of the book, and `previewWithWallet` continues from there.
 */
import type { Locator, Page } from '@playwright/test'
import { duplicateTab, expect, openSyncCenter, register, signIn, test } from './household'
import { OLD_ITEMS, oldDataOf, plantOldData } from './old-data'

/**
 * The expected figures follow the list of old items: at present 6 are ready, 12 need a review and
 * 10 are rejected. A new item there changes them without an edit here.
 */
const count = (wanted: string) => OLD_ITEMS.filter(({ status }) => status === wanted).length
const ready = count('READY')
const heldBack = [`${count('REVIEW')} 项`, `${count('REJECTED')} 项`]

test('old data of a device comes into the book once, and goes to another browser as a file', async ({
  page,
  context,
  browser,
}) => {
  await register(page)
  const user = await page.evaluate(() => JSON.parse(localStorage.getItem('cq_user')!))
  await page.evaluate(plantOldData, oldDataOf({ id: user.id, phone: '13800138000' }))
  const centre = await openSyncCenter(page)
  // The wait begins before the clicks, or a quick download could be missed.
  const download = page.waitForEvent('download')
  await centre.getByRole('button', { name: '导出旧版恢复备份' }).click()
  await page.getByRole('button', { name: '确认归属并导出' }).click()
  const file = await (await download).path()
  await page.getByRole('button', { name: '我知道了' }).click()

  // Nothing reaches the server until both tabs have said yes.
  await context.route('**/api/sync/batch-push', (route) => route.abort())
  const first = await openRecovery(page)
  const other = await openRecovery(await duplicateTab(page, context))
  // Both previews are made before either tab confirms. The second tab therefore still promises 6
  // new records when the first has already saved them, and must notice that at its own
  // confirmation.
  for (const recovery of [first, other]) {
    await previewWithWallet(recovery)
    await expect(figures(recovery)).toHaveText([`${ready} 项`, '0 项', ...heldBack])
  }
  for (const [recovery, outcome] of [
    [first, '本地恢复已完成'],
    [other, '这份恢复已经完成，没有重复新增'],
  ] as const) {
    await recovery.getByRole('button', { name: `确认恢复 ${ready} 项` }).click()
    await expect(recovery.getByRole('status')).toContainText(outcome)
  }
  await context.unroute('**/api/sync/batch-push')
  await first.getByRole('button', { name: '完成，返回同步中心' }).click()
  await centre.getByRole('button', { name: '立即手动对齐云端' }).click()
  await expect(page.getByRole('dialog', { name: '请继续核对' })).toBeVisible()

  const elsewhere = await (await browser.newContext()).newPage()
  await signIn(elsewhere)
  await expect(await openSyncCenter(elsewhere)).toContainText(`${ready} 笔 本地持久化流水`)
  const recovery = await openRecovery(elsewhere)
  await recovery.getByRole('button', { name: '已导出的 JSON 备份' }).click()
  await recovery.getByLabel('选择备份文件').setInputFiles(file)
  await previewWithWallet(recovery)
  // The 6 ready records have moved to the second figure, the one for records that exist already;
  // the held back ones are judged as before.
  await expect(figures(recovery)).toHaveText(['0 项', `${ready} 项`, ...heldBack])
})

const figures = (recovery: Locator) => recovery.getByRole('definition')

async function previewWithWallet(recovery: Locator) {
  // The first preview brings up the old account that needs a counterpart. Two of the ready records
  // refer to `wallet_02`, so the figures are right after the second preview, with the mapping
  // applied.
  await recovery.getByRole('button', { name: '生成恢复预览' }).click()
  await recovery.getByLabel('旧账户：wallet_02').selectOption('微信')
  await recovery.getByRole('button', { name: '应用所选映射并重新预览' }).click()
}

/** Up to the choice of the book. */
async function openRecovery(page: Page) {
  const centre = page.getByRole('dialog', { name: '数据同步与全景中心' })
  if (!(await centre.isVisible())) await openSyncCenter(page)
  await centre.getByRole('button', { name: '核对并恢复设备旧数据' }).click()
  const recovery = page.getByRole('dialog', { name: '核对并恢复旧数据' })
  await recovery.getByText('我已确认这些旧数据属于当前账户').click()
  await recovery.getByLabel('恢复到哪个账本').selectOption({ index: 1 })
  return recovery
}
