/*
 * Three journeys that change what is already in the ledger and then look where the change must
 * show. The first edits each part of one record, reloads and finds it again by search. The second
 * deletes a record and checks the total, the search and a device that signs in afterwards. The
 * third goes from the calendar to a new record on a chosen day and back.
 */
import type { Locator } from '@playwright/test'
import { expect, hear, record, register, signIn, test } from './household'

test('everything in a record can be changed, and is found again', async ({ page }) => {
  // A day whose yesterday lies in the same month.
  await page.clock.setFixedTime('2027-01-15T12:00:00+08:00')
  await register(page)
  await record(page, { amount: '68', category: '餐饮', notes: '火锅' })

  await page.getByRole('button', { name: '火锅', exact: true }).click()
  const editor = page.getByRole('dialog', { name: '修改账单流水' })
  await editor.getByTitle('点击唤起数字算盘键盘快速计算与追加支出').click()
  const calculator = page.getByRole('dialog', { name: '金额算盘与追加计算' })
  // The calculator starts from the 68 of the record, so + 12 makes the 80.00 that the search has
  // to show later.
  for (const key of ['+', '1', '2', '=', '完成']) {
    await calculator.getByRole('button', { name: key, exact: true }).click()
  }
  await editor.getByRole('group', { name: '分类' }).getByRole('button', { name: '购物' }).click()
  await editor.getByLabel('备注').fill('锅和碗')
  await editor.getByText('扣款账户').click()
  await page.getByRole('button', { name: /^不关联账户/ }).click()
  await editor.getByText('交易发生日期').click()
  await page.getByRole('button', { name: /^昨天/ }).click()
  await editor.getByTitle('点击查看与选择全部标签').click()
  await page.getByRole('button', { name: '#日用' }).click()
  await page.getByRole('button', { name: /^完成（已选 1/ }).click()
  await editor.getByTitle('添加消费小票或发票凭证').click()
  // The file is given straight to the input, so no file chooser of the system opens.
  await page.locator('input[type=file]').setInputFiles('public/logo.png')
  await tapNearTheMiddle(page.getByTitle('查看大图'))
  await page.getByRole('button', { name: '关闭预览' }).click()
  await page.getByRole('button', { name: '完成 (1 张凭证)' }).click()
  await editor.getByRole('button', { name: '保存修改' }).click()
  await expect(editor).toBeHidden()
  // After a reload the record comes from what was saved, not from what the editor left in memory.
  await page.reload()

  await page.getByRole('button', { name: '锅和碗', exact: true }).click()
  // The photo was added within the editor, so this count shows that it was saved along with the
  // other changes.
  await expect(editor.getByTitle('管理已保存的凭证')).toHaveText('1张')
  await editor.getByRole('button', { name: '取消' }).click()

  await page.getByTitle('全局搜索账单').click()
  const search = page.getByRole('dialog', { name: '搜索账单' })
  // The word is in the tag alone, neither in the note nor in the category, so the hit proves that
  // tags are searched.
  await search.getByPlaceholder('搜索备注、标签、分类').fill('日用')
  const found = search.getByRole('listitem')
  await expect(found).toHaveCount(1)
  for (const text of ['锅和碗', '#日用', '购物', '-80.00']) await expect(found).toContainText(text)
  // The old note must no longer find the record, and the sum above the empty list is zero.
  await search.getByPlaceholder('搜索备注、标签、分类').fill('火锅')
  await expect(search.getByText('未找到符合条件的账单')).toBeVisible()
  await expect(search.getByText('0笔支出: 0.00')).toBeVisible()
})

/** As a thumb does: a little above it, and to the right. */
async function tapNearTheMiddle(picture: Locator) {
  // boundingBox gives null for a picture that is not visible, so it has to be on screen by now.
  // The position counts from its upper left corner: in one of 100 by 200 the tap lands at 60, 80.
  const { width, height } = (await picture.boundingBox())!
  await picture.click({ position: { x: 0.6 * width, y: 0.4 * height } })
}

test('a deleted record is gone from the totals, the search and the next device', async ({
  page,
  browser,
}) => {
  await register(page)
  await record(page, { amount: '68', category: '餐饮', notes: '火锅' })
  await record(page, { amount: '18', category: '交通', notes: '地铁' })
  await page.getByRole('listitem').filter({ hasText: '火锅' }).getByTitle('删除该笔记账').click()
  await page.getByRole('button', { name: '确认删除' }).click()
  await hear(page, '已安全删除')
  // Of 68 and 18 the second is left, so the total has followed the deletion.
  await expect(page.getByRole('list', { name: '账单明细' })).toContainText('支出: 18.00')
  await page.getByTitle('全局搜索账单').click()
  await expect(page.getByText('已展示全部共 1 笔账单')).toBeVisible()
  await page.getByRole('button', { name: '取消' }).click()
  // The deletion has to reach the server before the other device signs in, which might otherwise
  // still get both records.
  await expect(page.getByText('已同步')).toBeVisible({ timeout: 20_000 })

  const other = await (await browser.newContext()).newPage()
  await signIn(other)
  await expect(other.getByRole('listitem')).toHaveCount(1)
  await expect(other.getByRole('listitem')).toContainText('地铁')
})

test('the calendar shows what each day cost, and a day leads to its new record', async ({ page }) => {
  await register(page)
  await record(page, { amount: '68', category: '餐饮', notes: '火锅' })
  await page.getByTitle('预算日历大盘').click()
  const calendar = page.getByRole('dialog', { name: '预算日历' })
  // The pressed day is the selected one, and on opening that is today.
  const today = calendar.getByRole('button', { pressed: true })
  await expect(today).toContainText('-68')

  // The label has the form year-month-day. Its first two parts name the first of the same month, a
  // day that is never in the future.
  const [year, month] = (await today.getAttribute('aria-label'))!.split('-')
  await calendar.getByRole('button', { name: `${year}-${month}-01` }).click()
  // The keypad takes its date from the calendar, so none is chosen in it.
  await calendar.getByTitle('为此日期快速记一笔').click()
  const keypad = page.getByRole('dialog', { name: '记一笔' })
  await keypad.getByRole('button', { name: '9', exact: true }).click()
  await keypad.getByRole('button', { name: '完成', exact: true }).click()
  await page.getByTitle('预算日历大盘').click()
  // On the first of a month both records fall on this day and its sum is larger than 9. The minus
  // sign holds in either case, and the nine is looked for by itself below.
  await expect(calendar.getByRole('button', { name: `${year}-${month}-01` })).toContainText('-')
  await expect(calendar.getByText('-9.00')).toBeVisible()
})
