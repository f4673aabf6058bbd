/*
 * Sends requests through `callTool` against one small book with two expenses in March 2027, the
 * way a model would. The cases cover what a draft keeps when the model and the sentence disagree,
 * the way from a draft into the journal, and refusals that come back as content instead of thrown
 * errors. The tests share the database, so the record that the second one books, on 2027-04-16,
 * must stay outside the March that the third adds up.
 */
import { expect, test } from 'vitest'
import type { SentenceDraft } from '@/protocol/assistant'
import { openJournal } from '../../journal/journal'
import { bookRecords } from '../../records/book-records'
import { bookWith } from '../../testing/book-with'
import { recordOf } from '../reading/compose-draft'
import { callTool, TOOLS } from './tools'

const { database, book } = bookWith('CNY', [
  ['2027-03-02', '餐饮', '268', '和爸妈吃火锅'],
  ['2027-03-09', '住房', '3500', '房租'],
])
const call = (name: string, wishes: object, message = '') =>
  callTool({ database, book, message, today: '2027-03-17' }, name, wishes)

/**
 * Each amount is wished for as 娱乐, so a card that says 交通 shows that the category did not come
 * from the model.
 */
const draft = (message: string, ...amounts: string[]) =>
  call(
    'draft_records',
    { records: amounts.map((amount) => ({ type: 'EXPENSE', amount, category: '娱乐' })) },
    message,
  )

test('a model drafts records, but no amount of its own', async () => {
  const drafted = await draft('昨天跟小美去那个啥，150', '150')
  expect(drafted.card_data).toMatchObject({ amount: 150, category_name: '娱乐', account_name: '微信' })
  // What it leaves open the sentence says.
  expect((await draft('昨天支付宝打车23.5 #出差', '23.5')).card_data).toMatchObject({
    trans_date: '2027-03-16',
    account_name: '支付宝',
    tags: ['出差'],
  })
  // The rules have read these.
  expect((await draft('昨天打车23.5', '25')).card_data).toMatchObject({ amount: 23.5, category_name: '交通' })
  // The sentence has one amount and the model wishes for it twice; the card is still that of a
  // single record.
  expect((await draft('打车 30', '30', '30')).card_data).toMatchObject({ amount: 30, category_name: '交通' })
  expect((await draft('晚饭 20 美元', '20')).content).toContain('另一种货币')
  // The 8 belongs to a time of day, half past eight, so the model's amount finds nothing in the
  // sentence to rest on.
  expect((await draft('打车8点半', '8')).content).toContain('没有听到金额')
})

test('a draft can be booked as it stands', async () => {
  // With this later day 昨天 becomes 2027-04-16, where the book has nothing else, so the first
  // record listed below is the one just booked.
  const { card_data } = await callTool(
    { database, book, message: '昨天打车23.5 #出差', today: '2027-04-17' },
    'draft_records',
    {
      records: [{ type: 'EXPENSE', amount: '99' }],
    },
  )
  bookRecords(database, book, [recordOf(card_data as SentenceDraft, 'AI_CHAT')])
  const [record] = openJournal(database, book).listDays('2027-04-16', '2027-04-16')
  // The sentence's 23.5 is kept as 2350 minor units, and the model's 99 leaves no trace.
  expect(record).toMatchObject({
    amount_minor: 2350,
    category_name: '交通',
    notes: '打车',
    tags: ['出差'],
    source_type: 'AI_CHAT',
  })
  expect(record).not.toHaveProperty('ambiguities')
})

test('what a model asks for wrongly it is told', async () => {
  const month = { first_day: '2027-03-01', last_day: '2027-03-31' }
  expect((await call('look_up_records', { ...month, category: '餐饮' })).content).toContain(
    '2027年3月「餐饮」支出 **¥268.00**（1 笔）',
  )
  expect((await call('look_up_records', { category: '吃饭' })).content).toContain('没有「吃饭」')
  // February 2027 has 28 days. The schema takes any text as a day, so it is `periodOf` that
  // refuses this one.
  expect((await call('look_up_records', { first_day: '2027-02-30' })).content).toContain('日历日期')
  expect((await call('report_month', { month: '三月' })).content).toContain('参数')
  expect((await call('delete_records', {})).content).toContain('没有名为')
  // Goes through JSON as a request would, and relies on `draft_records` being the first tool.
  expect(JSON.parse(JSON.stringify(TOOLS[0]!.parameters))).toMatchObject({
    type: 'object',
    required: ['records'],
  })
})
