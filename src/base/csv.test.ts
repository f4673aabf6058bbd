/*
 * Covers the way from a file's bytes to numbered rows: the choice of encoding, quoting, line ends,
 * and the inputs that must be refused.
 */
import { expect, test } from 'vitest'
import { csvRows, decodeCsv, isFilled } from './csv'

/**
 * Blank rows are dropped only after `csvRows` has numbered them.
 */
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

// The line break inside the quotes doesn't count, so the blank rows are 2 and 3, and `d` is 4.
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

// A thousand commas separate 1,001 cells, one over the limit.
test('a row of more cells than any list has is refused', () => {
  expect(() => readCsv(`a\n${','.repeat(1_000)}`)).toThrow('第 2 行的列太多')
})

const UTF_8 = [...new TextEncoder().encode('面馆')]
const GB18030 = [0xc3, 0xe6, 0xb9, 0xdd]

// In the last case the cut-off character gives one U+FFFD against three Chinese characters, so
// UTF-8 still stands.
test.each([
  ['面馆', UTF_8],
  ['面馆', [0xef, 0xbb, 0xbf, ...UTF_8]],
  ['面馆', GB18030],
  ['面馆面\uFFFD,8', [...UTF_8, ...UTF_8.slice(0, 5), 0x2c, 0x38]],
])('%s is read in the encoding of its file', (text, bytes) => {
  expect(decodeCsv(Uint8Array.from(bytes).buffer)).toBe(text)
})

test('a text in UTF-16 is refused in words', () => {
  // Each of the 18 ASCII characters leaves a zero byte, more than there are Chinese characters in
  // either reading.
  const utf16 = Uint16Array.from('\uFEFF日期,金额\n2026-05-01,12.50', (sign) => sign.charCodeAt(0))
  expect(() => decodeCsv(utf16.buffer)).toThrow('文件的编码无法识别')
})
