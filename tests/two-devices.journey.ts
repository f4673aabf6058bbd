import type { Page } from '@playwright/test'
import { expect, record, register, signIn, test } from './household'

const chip = (page: Page) => page.getByTitle('点击打开数据同步中心')

async function rename(page: Page, from: string, to: string) {
  await page.getByRole('button', { name: from }).click()
  const editor = page.getByRole('dialog', { name: '修改账单流水' })
  await editor.getByLabel('备注').fill(to)
  await editor.getByRole('button', { name: '保存修改' }).click()
  await expect(editor).toBeHidden()
}

test('two devices change the same record, and a person decides which change stays', async ({ browser }) => {
  const contexts = [await browser.newContext(), await browser.newContext()]
  const [phone, tablet] = await Promise.all(contexts.map((context) => context.newPage()))
  await register(phone!)
  await record(phone!, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(chip(phone!)).toHaveText('已同步')
  await signIn(tablet!)
  await expect(tablet!.getByRole('listitem')).toContainText('火锅')

  await contexts[1]!.setOffline(true)
  await rename(tablet!, '火锅', '火锅和奶茶')
  await rename(phone!, '火锅', '和爸妈吃火锅')
  await expect(chip(phone!)).toHaveText('已同步')
  await contexts[1]!.setOffline(false)
  await expect(chip(tablet!)).toHaveText('1组待核对', { timeout: 20_000 })

  await chip(tablet!).click()
  const review = tablet!.getByRole('dialog', { name: '核对同步冲突' })
  for (const notes of ['火锅和奶茶', '和爸妈吃火锅']) {
    await expect(review.getByRole('definition').getByText(notes, { exact: true })).toBeVisible()
  }
  await review.getByRole('button', { name: '预览提交本地' }).click()
  await review.getByRole('button', { name: '确认重新提交本地' }).click()
  await expect(review).toContainText('所有账目已完全对齐')
  await review.getByRole('button', { name: '关闭', exact: true }).click()
  await expect(chip(tablet!)).toHaveText('已同步')
  await expect(phone!.getByRole('listitem')).toContainText('火锅和奶茶', { timeout: 20_000 })
})

test('a record whose answer is lost on the way back is booked once', async ({ page }) => {
  await register(page)
  let isCut = false
  await page.route('**/api/sync/batch-push', async (route) => {
    if (isCut) return route.continue()
    isCut = true
    await route.fetch()
    await route.abort()
  })
  await record(page, { amount: '68', category: '餐饮', notes: '火锅' })
  await expect(chip(page)).toHaveText('已同步', { timeout: 30_000 })
  await page.reload()
  await expect(page.getByRole('listitem')).toHaveCount(1)
  expect(isCut).toBe(true)
})
