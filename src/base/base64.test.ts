import { expect, test } from 'vitest'
import { base64UrlDecode, base64UrlEncode } from './base64'

test.each([0, 1, 2, 3, 50_000])(
  '%i bytes come back from an address, with signs at the end or without',
  (length) => {
    const bytes = Uint8Array.from({ length }, (_, place) => 250 + place)
    const text = base64UrlEncode(bytes)
    expect(text).toBe(Buffer.from(bytes).toString('base64url'))
    expect(base64UrlDecode(text)).toEqual(bytes)
    expect(base64UrlDecode(text.padEnd(Math.ceil(text.length / 4) * 4, '='))).toEqual(bytes)
  },
)
