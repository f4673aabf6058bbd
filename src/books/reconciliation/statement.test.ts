import { expect, test } from 'vitest'
import { finishNow } from '@/base/slices'
import { buildStatementRows, parseStatementCsv, type ColumnMapping, type Delimiter } from './statement'

const COLUMNS: ColumnMapping = { date: 0, amount: 1, direction: -1, merchant: 2, reference: 3 }

const parse = (text: string, delimiter?: Delimiter) => finishNow(parseStatementCsv(text, delimiter))
const read = (lines: string[], columns: Partial<ColumnMapping> = {}) =>
  finishNow(buildStatementRows(parse(['头', ...lines].join('\n')), { ...COLUMNS, ...columns }))

test('a file of five thousand payments is read, and not one more', () => {
  expect(parse(`\uFEFF日期;金额\r\n${' ; \n'.repeat(9)}${'2026-05-01;1\n'.repeat(5000)}`, ';')).toHaveLength(
    5001,
  )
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
  ['2026-5-1,1', { rejected: '日期应为真实 YYYY-MM-DD' }],
  ['2026-05-01,+1', { date: '2026-05-01', rejected: '金额请使用普通十进制，最多两位小数' }],
  ['2026-05-01,"1,000"', { rejected: '金额请使用普通十进制，最多两位小数' }],
  ['2026-05-01,90071992547409.92', { rejected: '金额超过安全计算范围' }],
  ['2026-05-01,-0.00', { amount: '0.00', rejected: '零金额不参与核对' }],
])('%s', (line, expected) => {
  expect(read([line])).toMatchObject([{ id: 'row-2', line: 2, duplicate: false, ...expected }])
})

test.each([
  ['收入', 'INCOME'],
  ['贷', 'INCOME'],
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
