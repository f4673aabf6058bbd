import { expect, test } from 'vitest'
import { writeFigure } from '@/ledger/figures'
import { NUMBER, readNumber } from './numbers'

test.each([
  ['23.5', '23.5'],
  ['1,234.56', '1234.56'],
  ['1.2万', '12000'],
  ['1万2', '12000'],
  ['1万2千5', '12500'],
  ['1w', '10000'],
  ['3k5', '3500'],
  ['两百三', '230'],
  ['二百零三', '203'],
  ['一千零五十', '1050'],
  ['一万两千三百四十五', '12345'],
  ['三万五', '35000'],
  ['十五', '15'],
  ['二十三', '23'],
  ['三点五', '3.5'],
  ['二十三点五', '23.5'],
  ['9', '9'],
])('%s is %s', (text, value) => {
  expect(new RegExp(NUMBER).exec(text)?.[0]).toBe(text)
  expect(writeFigure(readNumber(text)!)).toBe(value)
})

test('a code is no number', () => {
  expect(readNumber('20260101123456')).toBeUndefined()
})
