import { expect, test } from 'vitest'
import { formatCents, parseCents, roundDivide } from './cents'

test('reads and writes exactly two decimals', () => {
  expect(['12.3', ' 7 ', '0.05'].map((text) => parseCents(text))).toEqual([1230n, 700n, 5n])
  expect(parseCents('-1', true)).toBe(-100n)
  expect([-5n, 1050n, 0n].map(formatCents)).toEqual(['-0.05', '10.50', '0.00'])
})

test.each(['12.', '+1', '1.234', '1e3', '', '-1'])('refuses "%s"', (text) => {
  expect(() => parseCents(text)).toThrow('金额请使用普通十进制，最多两位小数')
})

test('refuses what leaves the safe range', () => {
  expect(parseCents('90071992547409.91')).toBe(BigInt(Number.MAX_SAFE_INTEGER))
  expect(() => parseCents('90071992547409.92')).toThrow('金额超过安全计算范围')
})

test('divides with halves away from zero', () => {
  expect([roundDivide(5n, 1n, 2n), roundDivide(-5n, 1n, 2n), roundDivide(4n, 1n, 3n)]).toEqual([3n, -3n, 1n])
})
