import type { Page } from '@playwright/test'
import { expect, openSyncCenter, record, register, signIn, test, waitForWorker } from './household'

const chip = (page: Page) => page.getByTitle('点击打开数据同步中心')
const rows = (page: Page) => page.getByRole('list', { name: '账单明细' }).getByRole('listitem')

/** A new record with a photo, an edit and a transfer. */
async function recordMuch(phone: Page) {
  await record(phone, { amount: '9', category: '购物', notes: '台灯', photo: 'public/logo.png' })

  await phone.getByRole('button', { name: '火锅', exact: true }).click()
  const editor = phone.getByRole('dialog', { name: '修改账单流水' })
  await editor.getByLabel('备注').fill('和爸妈吃火锅')
  await editor.getByRole('button', { name: '保存修改' }).click()
  await expect(editor).toBeHidden()

  await phone.getByRole('button', { name: '资产', exact: true }).click()
  await phone.getByTitle('账户转账').click()
  const form = phone.getByRole('dialog', { name: '账户转账' })
  await form.getByLabel('转出账户', { exact: true }).selectOption({ index: 1 })
  await form.getByLabel('转入账户', { exact: true }).selectOption({ index: 2 })
  await form.getByLabel('转账金额').fill('500')
  await form.getByRole('button', { name: '保存转账' }).click()
  await phone.getByRole('button', { name: '我知道了' }).click()
}

test('what a lost phone never sent comes back from its package, and is booked once when it turns up', async ({
  browser,
}) => {
  const phone = await (await browser.newContext()).newPage()
  await register(phone)
  await record(phone, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(chip(phone)).toHaveText('已同步')
  await waitForWorker(phone)
  await phone.context().setOffline(true)
  await recordMuch(phone)
  await phone.getByRole('button', { name: '明细', exact: true }).click()
  const centre = await openSyncCenter(phone)
  await centre.getByRole('button', { name: '本机备份记录' }).click()
  const download = phone.waitForEvent('download')
  await centre.getByRole('button', { name: '导出离线恢复包' }).click()
  const file = await (await download).path()
  await phone.getByRole('button', { name: '我知道了' }).click()

  // Behind the worker, nobody could cut the line here.
  const next = await (await browser.newContext({ serviceWorkers: 'block' })).newPage()
  await signIn(next)
  await expect(rows(next)).toHaveCount(1)
  await (await openSyncCenter(next)).getByRole('button', { name: '离线恢复包：导入与只读核对' }).click()
  const recovery = next.getByRole('dialog', { name: '离线恢复包', exact: true })
  await recovery.getByLabel('选择恢复包').setInputFiles(file)
  await recovery.getByText('我有权读取这些数据').click()
  await recovery.getByRole('button', { name: '确认保存恢复材料' }).click()
  await recovery.getByRole('button', { name: '联网核验', exact: true }).click()
  await recovery.getByRole('button', { name: '联网核验当前账本' }).click()

  const claim = next.getByRole('dialog', { name: '联网核验当前账本' })
  await expect(claim.getByRole('listitem')).toHaveText([/台灯.*-9\.00/, /和爸妈吃火锅.*-68\.00/, /500\.00/])
  await claim.getByText('我确认上述操作顺序').click()
  await next.route(/recovery-snapshot/, (route) => route.abort(), { times: 1 })
  await claim.getByRole('button', { name: '确认接续账目操作' }).click()
  await expect(claim.getByRole('alert')).toBeVisible()
  // Its changes arrive, and the answer does not.
  await next.route(
    /batch-push/,
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await claim.getByRole('button', { name: '确认接续账目操作' }).click()
  await expect(recovery.getByRole('status')).toContainText('已将 3 项账目操作按原请求编号接续到当前账本')
  for (const _ of ['the package', 'the page', 'the centre']) await next.goBack()
  const booked = async (page: Page) => {
    await expect(chip(page)).toHaveText('已同步', { timeout: 120_000 })
    await expect(rows(page)).toHaveCount(4)
    await expect(page.getByRole('list', { name: '账单明细' })).toContainText('支出: 77.00')
  }
  await booked(next)

  await phone.getByRole('button', { name: '关闭同步中心' }).click()
  await phone.context().setOffline(false)
  await booked(phone)
  await next.reload()
  await booked(next)
})
