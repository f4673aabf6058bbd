/*
 * Checks the URL form of Base64 against Node's own encoder, and how strict the sliced decoder is
 * with texts longer than one of its pieces.
 */
import { expect, test } from 'vitest'
import { base64UrlDecode, base64UrlEncode, decodeBase64 } from './base64'
import { finishNow } from './slices'

test.each([0, 1, 2, 3, 50_000])(
  '%i bytes come back from an address, with signs at the end or without',
  (length) => {
    // Values wrap at 256: 250 to 255, then 0 onwards.
    const bytes = Uint8Array.from({ length }, (_, place) => 250 + place)
    const text = base64UrlEncode(bytes)
    expect(text).toBe(Buffer.from(bytes).toString('base64url'))
    expect(base64UrlDecode(text)).toEqual(bytes)
    expect(base64UrlDecode(text.padEnd(Math.ceil(text.length / 4) * 4, '='))).toEqual(bytes)
  },
)

const decode = (text: string) => finishNow(decodeBase64(text, 'invalid', 'changed'))

test('a long text is taken only as an encoder writes it', () => {
  // These 2 ** 20 characters fill exactly one piece, so whatever follows is decoded as a second.
  const whole = 'AAAA'.repeat(2 ** 18)
  expect(decode(`${whole}AA==`)).toHaveLength(3 * 2 ** 18 + 1)
  for (const text of [`${whole.slice(0, -2)}==AAAA`, `${whole.slice(0, -1)}\nAAAA`, `${whole}AAAA\n`]) {
    expect(() => decode(text)).toThrow('invalid')
  }
  // `atob` accepts the missing padding, but encoding the two bytes again gives `AAA=`.
  expect(() => decode(`${whole}AAA`)).toThrow('changed')
})
