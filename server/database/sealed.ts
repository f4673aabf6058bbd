import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { Failure } from '@/base/failure'
import type { Database } from './database'

// What the server has to read again, but nobody who gets hold of the database alone.

const CIPHER = 'aes-256-gcm'
const IV_BYTES = 12
const TAG_BYTES = 16

export function seal(database: Database, content: Buffer): Buffer {
  const iv = randomBytes(IV_BYTES)
  const cipher = createCipheriv(CIPHER, database.sealingKey(), iv)
  const sealed = Buffer.concat([cipher.update(content), cipher.final()])
  return Buffer.concat([iv, cipher.getAuthTag(), sealed])
}

export function unseal(database: Database, sealed: Buffer): Buffer {
  const [iv, tag] = [sealed.subarray(0, IV_BYTES), sealed.subarray(IV_BYTES, IV_BYTES + TAG_BYTES)]
  const cipher = createDecipheriv(CIPHER, database.sealingKey(), iv, { authTagLength: TAG_BYTES })
  try {
    cipher.setAuthTag(tag)
    return Buffer.concat([cipher.update(sealed.subarray(IV_BYTES + TAG_BYTES)), cipher.final()])
  } catch (error) {
    throw new Failure('数据文件夹里的 sealing.key 打不开这份数据，请从备份恢复它', { cause: error })
  }
}
