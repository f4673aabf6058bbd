import { expect, test } from 'vitest'
import { csvRows, isFilled } from './csv'

const readCsv = (text: string, delimiter?: string) => [...csvRows(text, delimiter)].filter(isFilled)

test.each([
  ['a,b\nc', [['a', 'b'], ['c']]],
  ['\uFEFFa\r\nb\rc\n', [['a'], ['b'], ['c']]],
  ['"a,b","c\r\nd"', [['a,b', 'c\r\nd']]],
  ['"say ""hi""",""', [['say "hi"', '']]],
  ['"a"b, c ', [['ab', ' c ']]],
  ['', []],
])('%j reads as %j', (text, rows) => {
  expect(readCsv(text).map(({ cells }) => cells)).toEqual(rows)
})

test('rows are numbered as in a spreadsheet, which shows the blank ones', () => {
  expect(readCsv('a;"b\nc"\n ; \n\nd', ';')).toEqual([
    { number: 1, cells: ['a', 'b\nc'] },
    { number: 4, cells: ['d'] },
  ])
})

test.each([
  ['a"b"', 'CSV 引号格式无效'],
  ['"a"" ,b\nc', 'CSV 引号没有闭合'],
])('%j is refused', (text, sentence) => {
  expect(() => readCsv(text)).toThrow(sentence)
})
