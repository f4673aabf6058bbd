/*
 * Checks a bank statement against records in the book, from choosing the file to exporting the
 * decisions. Three records are entered and synchronised first, then a statement of five rows is
 * loaded, its columns are set, and the rows are settled together or one at a time. The statement
 * is built so that its rows bring out different outcomes: a plain match, two rows competing for
 * one record, and a row without an amount.
 */
import { readFileSync } from 'node:fs'
import { inGb18030 } from '../server/testing/gb18030'
import { expect, record, register, test } from './household'

/**
 * The Swedish locale writes dates as 2027-01-17, and the next constant strips the hyphens to give
 * the 20270117 of the statement.
 */
const today = new Date().toLocaleDateString('sv-SE', { timeZone: 'Asia/Shanghai' })

const compact = today.replaceAll('-', '')

/**
 * Two lines stand above the real header, as the tool has to find the columns itself. The amount
 * 68.00 occurs twice but was recorded once, and the fee of 0.00 can't be matched.
 */
const STATEMENT = `某银行交易流水;;;;
户名：小禾;;;;
交易日期;收入金额;支出金额;对方户名;流水号
${compact};;68.00;老码头 火锅;A001
${compact};;12.00;地铁;A002
${compact};;68.00;未记的晚饭;A003
${compact};;0.00;账户管理费;A004
${compact};;30.00;花店;A005`

test('a statement of the bank is checked against the book, line by line, without a request', async ({
  page,
}) => {
  await register(page)
  await record(page, { amount: '68', category: '餐饮', notes: '老码头火锅' })
  await record(page, { amount: '12', category: '交通', notes: '去上班' })
  await record(page, { amount: '30', category: '礼物', notes: '一束花' })
  await expect(page.getByTitle('点击打开数据同步中心')).toHaveText('已同步')

  await page.getByRole('button', { name: '我的', exact: true }).click()
  await page.getByRole('button', { name: '系统设置' }).first().click()
  await page.getByRole('button', { name: '银行账单核对' }).click()
  const tool = page.getByRole('dialog', { name: '银行账单核对' })
  await tool
    .getByLabel('CSV 文件')
    .setInputFiles({ name: '五月.csv', mimeType: 'text/csv', buffer: inGb18030(STATEMENT) })
  await tool.getByLabel('分隔符').selectOption('分号')
  await expect(tool.getByLabel('日期列')).toHaveValue('0')
  // The date column had been recognised, so it is cleared by hand to see that matching is refused
  // without one.
  await tool.getByLabel('日期列').selectOption('未选择')
  await tool.getByRole('button', { name: '生成候选匹配' }).click()
  await expect(tool.getByRole('alert')).toHaveText('请明确选择日期和金额列')
  await tool.getByLabel('日期列').selectOption('交易日期')
  await tool.getByRole('button', { name: '生成候选匹配' }).click()
  await expect(tool).toContainText('5 行 · 已审核 0 行 · 无效 1 行')

  // Two rows could be the supper, so that one waits for a person.
  await tool.getByRole('button', { name: '一次确认 2 行' }).click()
  // The fare of 12 and the flowers at 30 each have one possible partner and are confirmed
  // together. Both rows of 68 stay open.
  await expect(tool).toContainText('5 行 · 已审核 2 行 · 无效 1 行')

  const choices = tool.getByRole('group', { name: '选择审核结果' }).getByRole('button')
  // Amount and date fit both rows of 68, so the matching merchant tells which one belongs to the
  // record.
  await choices.filter({ hasText: '老码头火锅' }).filter({ hasText: '商户一致' }).click()
  // A record is that of one line. This one is open now.
  await expect(choices.filter({ hasText: '老码头火锅' })).toBeDisabled()
  // The record is taken by now, so the other row of 68 is settled as having no counterpart.
  await choices.filter({ hasText: '本账本未找到对应流水' }).click()
  await expect(tool.getByRole('listitem')).toContainText([
    '匹配：老码头火锅',
    '匹配：去上班',
    '本账本未找到对应流水',
    '零金额不参与核对；不参与匹配',
    '匹配：一束花',
  ])

  const [download] = await Promise.all([
    page.waitForEvent('download'),
    tool.getByRole('button', { name: '导出人工审核记录' }).click(),
  ])
  await expect(tool.getByRole('status')).toContainText('审核记录已导出')
  const review = JSON.parse(readFileSync(await download.path(), 'utf8'))
  expect(download.suggestedFilename()).toBe(`人工对账_${review.identity.bookId}.json`)
  expect(review).toMatchObject({ version: 'manual-reconciliation-v1', ledgerWrites: 0, currency: 'CNY' })
  // The exported rows keep the order of the statement, so the fourth is the fee, which was
  // rejected for its zero amount.
  const [first, second, third, fee] = review.rows
  expect(first.candidateIds).toEqual([first.decision])
  expect(second.candidateIds).toEqual([second.decision])
  expect([third.decision, fee.decision]).toEqual(['NO_MATCH', 'REJECTED'])
})
