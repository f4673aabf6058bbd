import { Failure } from '@/base/failure'

export const ITERATIONS = 600_000
const LONGEST_INPUT = 1024

/** Slow on purpose: whoever copies the record from the device must pay for every guess. */
export async function deriveLockDigest(input: string, saltHex: string): Promise<string> {
  if (input.length > LONGEST_INPUT) throw new Failure('解锁输入过长')
  const secret = new TextEncoder().encode(input)
  try {
    const key = await crypto.subtle.importKey('raw', secret, 'PBKDF2', false, ['deriveBits'])
    const way = { name: 'PBKDF2', hash: 'SHA-256', salt: fromHex(saltHex), iterations: ITERATIONS }
    return toHex(new Uint8Array(await crypto.subtle.deriveBits(way, key, 256)))
  } finally {
    secret.fill(0)
  }
}

/** Takes the same time wherever the texts differ. */
export function isSameText(one: string, other: string): boolean {
  let difference = one.length ^ other.length
  for (let place = 0; place < one.length; place++) {
    difference |= one.charCodeAt(place) ^ other.charCodeAt(place)
  }
  return difference === 0
}

/** 16 random bytes. */
export const randomHex = () => toHex(crypto.getRandomValues(new Uint8Array(16)))

const toHex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')

const fromHex = (text: string) => Uint8Array.from(text.match(/../g) ?? [], (pair) => parseInt(pair, 16))
