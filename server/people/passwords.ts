import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'

const KEY_BYTES = 32
const COST = { N: 2 ** 15, r: 8, p: 1, maxmem: 2 ** 26 }

/** No password leads to this one. Trying it takes as long as trying a real one. */
export const NOBODYS_PASSWORD = `scrypt$${'00'.repeat(16)}$${'00'.repeat(KEY_BYTES)}`

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await deriveKey(password, salt)
  return `scrypt$${salt.toString('hex')}$${key.toString('hex')}`
}

export async function isPassword(password: string, hash: string): Promise<boolean> {
  const [, salt = '', key = ''] = hash.split('$')
  return timingSafeEqual(await deriveKey(password, Buffer.from(salt, 'hex')), Buffer.from(key, 'hex'))
}

/** Two at a time. There are four threads for this and for reading files, and the page must not wait for a crowd. */
const lanes: Promise<unknown>[] = [Promise.resolve(), Promise.resolve()]

async function deriveKey(password: string, salt: Buffer): Promise<Buffer> {
  const key = lanes.shift()!.then(() => deriveNow(password, salt))
  lanes.push(key.catch(() => {}))
  return key
}

function deriveNow(password: string, salt: Buffer): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    scrypt(password, salt, KEY_BYTES, COST, (error, key) => (error ? reject(error) : resolve(key)))
  })
}
