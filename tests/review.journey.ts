/*
 * Covers two ways in which the assistant's findings reach the user for checking. In the first test
 * a sentence becomes two draft records, one of which is corrected before both are booked. In the
 * second, imported bills reveal a recurring charge, which is paused, then deleted, and must not
 * return when the search is run again. The second test also counts the monthly quota, so each
 * extra run would change the numbers expected.
 */
import { chooseBills, expect, register, test } from './household'

test('two records of one sentence are checked line by line and booked together', async ({ page }) => {
  await register(page)
  await page.getByTitle('AI 智能助手').click()
  const chat = page.getByRole('dialog', { name: '禾禾 AI 助理' })
  // One sentence holds two expenses, 23.5 for a taxi and 88 for a shared supper.
  await chat.getByLabel('向 AI 提问或描述账单').fill('昨天打车23.5，晚饭和同事AA 88')
  await chat.getByRole('button', { name: '发送消息' }).click()
  await chat.getByRole('button', { name: '逐笔核对' }).click()

  const review = page.getByRole('dialog', { name: 'AI 智能记账与财务验单' })
  const rows = review.getByRole('listitem')
  await expect(rows).toHaveCount(2)
  await expect(rows.first()).toContainText(/交通 · .+-¥23.50/)
  await rows.last().getByRole('button', { name: /晚饭/ }).click()
  // The supper is changed from 88 to 78 before booking. The last checks look for 78.00 and for the
  // absence of 88.00, so a booking from the unedited draft would fail.
  await review.getByPlaceholder('金额').fill('78')
  await review.getByRole('button', { name: '批量确认并入账 (2 笔)' }).click()
  await expect(review).toBeHidden()
  await expect(chat.getByRole('button', { name: '已成功记入账本' })).toBeVisible()

  await chat.getByRole('button', { name: '返回' }).click()
  const records = page.getByRole('listitem')
  await expect(records.filter({ hasText: '23.50' })).toHaveCount(1)
  await expect(records.filter({ hasText: '78.00' })).toHaveCount(1)
  await expect(records.filter({ hasText: '88.00' })).toHaveCount(0)
})

test('a charge that returns is found among the records, paused and deleted for good', async ({ page }) => {
  await register(page)
  // Steps of 30.4 days, about an average month, put three equal charges in the past, the oldest
  // first. That regularity is what the search has to find.
  const monthly = [3, 2, 1].map((ago) => {
    const day = new Date(Date.now() - ago * 30.4 * 24 * 3600_000).toISOString().slice(0, 10)
    return `${day},支出,25,视频会员`
  })
  await page.getByRole('button', { name: '导入CSV' }).click()
  await chooseBills(page, Buffer.from(['日期,收支类型,金额,备注', ...monthly].join('\n')))
  await expect(page.getByText('新增入库')).toBeVisible()
  await page.getByRole('dialog', { name: '导入账单明细 CSV' }).getByText('关闭').click()

  const openInsights = async () => {
    await page.getByTitle('AI 智能助手').click()
    await page.getByRole('button', { name: '洞察与订阅' }).click()
  }
  await openInsights()
  const insights = page.getByRole('dialog', { name: '周期订阅与固定支出全景' })
  await insights.getByRole('button', { name: '一键 AI 智能挖掘' }).click()
  const bill = insights.getByRole('listitem').filter({ hasText: '视频会员' })
  await bill.getByRole('button', { name: /视频会员/ }).click()
  // The match is exact because the word for paused contains the word for pause.
  await bill.getByRole('button', { name: '暂停', exact: true }).click()
  await expect(bill).toContainText('已暂停')
  await expect(insights.getByRole('button', { name: '已暂停 1' })).toBeVisible()

  await bill.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确认删除' }).click()
  await expect(bill).toBeHidden()
  // Of five runs a month the first took one, so these two leave 3 and then 2.
  for (const left of [3, 2]) {
    // Listening starts before the click, and the answer is awaited before the next round, so each
    // count belongs to its own run.
    const answer = page.waitForResponse(/ai-detect/)
    await insights.getByRole('button', { name: '一键 AI 智能挖掘' }).click()
    expect(await (await answer).json()).toMatchObject({ quota: { remaining: left } })
  }
  await expect(insights).toContainText('本月剩余: 2/5 次')
  // Two further searches over the same bills have finished, and the deleted charge is still gone.
  await expect(bill).toBeHidden()
})
