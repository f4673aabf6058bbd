import { codeAt } from '../people/totp'

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'

/** What an operator's phone shows for its secret now, or some steps of half a minute later. */
export function codeNow(secret: string, steps = 0) {
  const bits = Array.from(secret, (letter) => LETTERS.indexOf(letter).toString(2).padStart(5, '0')).join('')
  const bytes = bits.match(/.{8}/g)!.map((byte) => parseInt(byte, 2))
  return codeAt(Buffer.from(bytes), Math.floor(Date.now() / 30_000) + steps)
}
