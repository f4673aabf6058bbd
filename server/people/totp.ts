import { createHmac } from 'node:crypto'

const STEP_MS = 30_000

/** The code of six digits that a phone shows for a secret at one time step (RFC 6238). */
export function codeAt(secret: Buffer, step: number): string {
  const counter = Buffer.alloc(8)
  counter.writeBigUInt64BE(BigInt(step))
  const hash = createHmac('sha1', secret).update(counter).digest()
  const number = hash.readUInt32BE(hash.at(-1)! & 15) & 0x7fffffff
  return String(number % 1_000_000).padStart(6, '0')
}

/** The time step that a code belongs to. The clock of a phone may be one step early or late. */
export function stepOf(secret: Buffer, code: string): number | undefined {
  const now = Math.floor(Date.now() / STEP_MS)
  return [now, now - 1, now + 1].find((step) => codeAt(secret, step) === code)
}

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'

/** How the applications on phones take a secret. Its bytes are a multiple of five. */
export function writeBase32(bytes: Buffer): string {
  const bits = Array.from(bytes, (byte) => byte.toString(2).padStart(8, '0')).join('')
  return bits.replace(/.{5}/g, (five) => LETTERS[parseInt(five, 2)]!)
}
