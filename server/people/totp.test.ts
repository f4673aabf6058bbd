/*
 * Checks codes against published values, how far a phone's clock may stray, and the Base32 form,
 * all with one secret of twenty bytes.
 */
import { expect, test, vi } from 'vitest'
import { codeAt, stepOf, writeBase32 } from './totp'

const SECRET = Buffer.from('12345678901234567890')

// The last six of the eight digits that RFC 6238 lists.
test.each([
  [59, '287082'],
  [1111111109, '081804'],
  [1111111111, '050471'],
  [1234567890, '005924'],
  [2000000000, '279037'],
  [20000000000, '353130'],
])('after %i seconds the code is %s', (seconds, code) => {
  expect(codeAt(SECRET, Math.floor(seconds / 30))).toBe(code)
})

test('the clock of a phone may be one step early or late, not two', () => {
  // `stepOf` takes the time from `Date.now()`, so only `Date` is faked. 1111111111 is one second
  // into step 37037037.
  vi.useFakeTimers({ toFake: ['Date'], now: 1111111111_000 })
  const step = Math.floor(1111111111 / 30)
  const found = [-2, -1, 0, 1, 2].map((early) => stepOf(SECRET, codeAt(SECRET, step + early)))
  expect(found).toEqual([undefined, step - 1, step, step + 1, undefined])
  vi.useRealTimers()
})

test('phones read the secret in Base32', () => {
  // Twenty bytes are 160 bits, which make exactly 32 letters of five bits.
  expect(writeBase32(SECRET)).toBe('GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ')
})
