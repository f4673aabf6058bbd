import { expect, test } from 'vitest'
import { finishNow } from '@/base/slices'
import {
  buildStatementRows,
  parseStatementCsv,
  proposeColumns,
  type ColumnMapping,
  type Delimiter,
} from './statement'

const COLUMNS: ColumnMapping = { date: 0, amount: 1, direction: -1, merchant: 2, reference: 3 }

const parse = (text: string, delimiter?: Delimiter) => finishNow(parseStatementCsv(text, delimiter))
const read = (lines: string[], columns: Partial<ColumnMapping> = {}) =>
  finishNow(buildStatementRows(parse(['头', ...lines].join('\n')), { ...COLUMNS, ...columns }))

test('a file of five thousand payments is read, and not one more', () => {
  const file = `\uFEFF日期;金额\r\n${' ; \n'.repeat(9)}${'2026-05-01;1\n'.repeat(5000)}`
  expect(parse(file, ';').rows).toHaveLength(5001)
  expect(() => parse('日期\n'.repeat(5002))).toThrow('一次最多核对 5000 行，请拆分文件')
  expect(() => parse('日期,金额\n , \n')).toThrow('文件需包含表头与至少一行流水')
  expect(() => parse(' '.repeat(5 * 1024 * 1024 + 1))).toThrow('文件超过 5 MiB')
  expect(() => parse('日期|金额\n1|2', '|' as Delimiter)).toThrow('不支持的分隔符')
})

test('reading pauses also where a spreadsheet has left thousands of blank rows', () => {
  const pauses = [...parseStatementCsv(`日期,金额\n2026-05-01,1\n${',\n'.repeat(10_000)}`)]
  expect(pauses.length).toBeGreaterThan(10)
})

test.each([
  ['2026-05-01,-12.5, 面馆 ,A1', { date: '2026-05-01', amount: '12.50', type: 'EXPENSE', merchant: '面馆' }],
  ['2024/02/29,12.5', { date: '2024-02-29', amount: '12.50', type: 'INCOME', merchant: '', reference: '' }],
  ['2023-02-29,1', { date: '', rejected: '日期应为真实 YYYY-MM-DD' }],
  ['20260501,+1', { date: '2026-05-01', amount: '1.00', type: 'INCOME' }],
  ['2026-5-1 08:05,"-1,000"', { date: '2026-05-01', amount: '1000.00', type: 'EXPENSE' }],
  ['2026-05-01,1e3', { rejected: '金额请使用普通十进制，最多两位小数' }],
  ['2026-05-01,90071992547409.92', { rejected: '金额超过安全计算范围' }],
  ['2026-05-01,-0.00', { amount: '0.00', rejected: '零金额不参与核对' }],
])('%s', (line, expected) => {
  expect(read([line])).toMatchObject([{ id: 'row-2', line: 2, duplicate: false, ...expected }])
})

test.each([
  ['收入', 'INCOME'],
  ['贷', 'INCOME'],
  ['贷方', 'INCOME'],
  [' 借 ', 'EXPENSE'],
  ['EXPENSE', 'EXPENSE'],
])('beside %s the sign of an amount says nothing', (word, type) => {
  const [spent, earned] = read([`2026-05-01,-12.50,${word}`, `2026-05-01,12.50,${word}`], { direction: 2 })
  expect([spent!.type, earned!.type, spent!.amount]).toEqual([type, type, '12.50'])
})

test.each(['income', '', 'constructor'])('"%s" is no direction', (word) => {
  const [row] = read([`2026-05-01,12.50,${word}`], { direction: 2 })
  expect(row!.rejected).toBe('收支列只接受收入/支出或INCOME/EXPENSE')
})

test('what a file holds twice is marked the second time, unless it could not be read', () => {
  const rows = read([
    '2026-05-01,-8,面馆,A1',
    '2026-05-02,-9,超市,A1',
    '2026-05-01,-8,面馆',
    '2026-05-01,-8.00,面馆',
    '2026-05-01,8,面馆',
    '2026-05-01,0,书店,A2',
    '2026-05-01,-5,书店,A2',
  ])
  expect(rows.map(({ duplicate }) => duplicate)).toEqual([false, true, false, true, false, false, false])
})

test('without the columns of day and amount nothing is read', () => {
  expect(() => read(['2026-05-01,1'], { amount: -1 })).toThrow('请明确选择日期和金额列')
})

test.each([
  [
    'a column for each direction, under a title',
    `某银行交易流水,,,
起始日期：20260501,,,
交易日期,收入金额,支出金额,对方户名,交易流水号
20260501,,"1,200.00",房东,A1
20260502,8000.00,,南山科技,A2
20260503,,,开户,A3`,
    { date: 0, amount: 2, direction: 1, merchant: 3, reference: 4 },
    ['EXPENSE 1200.00', 'INCOME 8000.00', '零金额不参与核对'],
  ],
  [
    'a credit card',
    `信用卡账单,,
交易日,记账日,交易摘要,交易金额,记账金额
2026/05/01,2026/05/02,书店,20.00,144.09
2026/05/02,2026/05/02,退款 书店,20.00,144.09`,
    { date: 0, amount: 4, direction: -1, merchant: 2, reference: -1 },
    ['EXPENSE 144.09', 'INCOME 144.09'],
  ],
  [
    'a payment app',
    `交易时间,交易对方,收/支,金额(元),交易状态
2026-05-01 08:05:06,面馆,支出,¥28.00,交易成功
2026-05-01 09:05:06,鞋店,支出,¥399.00,交易关闭`,
    { date: 0, amount: 3, direction: 2, merchant: 1, reference: -1 },
    ['EXPENSE 28.00', '这笔交易没有付款'],
  ],
  [
    'somebody who writes by hand, where a minus gives back',
    `日期,类型,金额,备注
2026-05-01,支出,12,面
2026-05-01,支出,18,书
2026-05-02,收入,0,试
2026-05-03,支出,-5,退面`,
    { date: 0, amount: 2, direction: 1, merchant: 3, reference: -1 },
    ['EXPENSE 12.00', 'EXPENSE 18.00', '零金额不参与核对', 'INCOME 5.00'],
  ],
])('the file of %s is read without any choice', (_, file, columns, rows) => {
  const table = parse(file)
  expect(proposeColumns(table)).toEqual(columns)
  const found = finishNow(buildStatementRows(table, columns))
  expect(found.map(({ rejected, type, amount }) => rejected ?? `${type} ${amount}`)).toEqual(rows)
})
