import { decodeBase64, encodeBase64 } from '@/base/base64'
import { deepEqual } from '@/base/deep-equal'
import { Failure } from '@/base/failure'
import { finishInSlices, finishNow, type SlicedWork } from '@/base/slices'
import { parseRecoveryPackage } from './parse-package'
import { MAX_RECOVERY_BYTES, type RecoveryPackage } from './recovery-package'

// A package under a password of its own. Nobody opens a file whose password is forgotten.

/** How every file is encrypted. */
const WAY = {
  format: 'coin-quill-encrypted-recovery',
  schema_version: 1,
  kdf: 'PBKDF2-SHA256',
  iterations: 600_000,
  cipher: 'AES-256-GCM',
} as const

/** Stands before the encrypted text, and the cipher vouches for it in this order. */
type EnvelopeHeader = typeof WAY & { salt: string; iv: string }

type EncryptedRecoveryEnvelope = EnvelopeHeader & { ciphertext: string }

const SALT_BYTES = 16
const IV_BYTES = 12
const TAG_BYTES = 16
const HEADER_ROOM = 1024

/** The longest text, in bytes, whose encrypted file is not too large. */
export const MAX_ENCRYPTED_TEXT = ((MAX_RECOVERY_BYTES - HEADER_ROOM) / 4) * 3 - TAG_BYTES

const INVALID = '加密恢复包编码无效'
const CHANGED = '加密恢复包编码或长度无效'

export function validateRecoveryPassword(password: unknown): asserts password is string {
  const isSound = typeof password === 'string' && password.length >= 12 && password.length <= 1024
  if (!isSound || !password.trim()) {
    throw new Failure('恢复包密码须为 12–1024 个字符，请使用独立的长密码并妥善保存')
  }
}

/** Gives the text of the encrypted file. */
export async function encryptRecoveryPackage(text: Blob, password: string): Promise<Blob> {
  validateRecoveryPassword(password)
  // Whoever finds the fault behind the password finds it too late.
  await parseRecoveryPackage(await text.text())
  if (text.size > MAX_ENCRYPTED_TEXT) {
    throw new Failure('加密后的文件将超过 256 MiB，请保留原材料并减少单包大小')
  }
  const salt = crypto.getRandomValues(new Uint8Array(SALT_BYTES))
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES))
  const header: EnvelopeHeader = { ...WAY, salt: toText(salt), iv: toText(iv) }
  const key = await deriveKey(password, salt)
  const plain = new Uint8Array(await text.arrayBuffer())
  const encrypted = await crypto.subtle.encrypt(cipherOf(iv, header), key, plain).finally(() => plain.fill(0))

  const ciphertext = await finishInSlices(toFile(new Uint8Array(encrypted)))
  return new Blob([JSON.stringify(header).slice(0, -1), ',"ciphertext":"', ciphertext, '"}'])
}

/** Gives the package, which is sound, with its text. */
export async function decryptRecoveryPackage(
  text: string,
  password: string,
): Promise<{ text: string; opened: RecoveryPackage }> {
  const { salt, iv, ciphertext } = readEnvelope(text)
  const [saltBytes, ivBytes] = [decodeExactly(salt, SALT_BYTES), decodeExactly(iv, IV_BYTES)]
  const encrypted = await finishInSlices(decodeBase64(ciphertext, INVALID, CHANGED))
  if (encrypted.length < TAG_BYTES) throw new Failure('加密恢复包不完整')
  const key = await deriveKey(password, saltBytes)
  const found = await open(encrypted, key, cipherOf(ivBytes, { ...WAY, salt, iv }))
  return { text: found, opened: await parseRecoveryPackage(found) }
}

/** Whether a file wants a password before it can be read. */
export function isEncryptedRecovery(text: string): boolean {
  if (isTooLong(text)) throw new Failure('恢复包超过 256 MiB')
  // Most files are plain packages, and parsing one takes its time.
  if (!text.includes(WAY.format)) return false
  try {
    return JSON.parse(text)?.format === WAY.format
  } catch {
    return false
  }
}

/** An encrypted file has one byte a character. */
const isTooLong = (text: string) => text.length > MAX_RECOVERY_BYTES

const toText = (bytes: Uint8Array) => [...encodeBase64(bytes)].join('')

/** The same for a long text, which leaves the memory of the page meanwhile. */
function* toFile(bytes: Uint8Array): SlicedWork<Blob> {
  const parts: Blob[] = []
  for (const text of encodeBase64(bytes)) {
    parts.push(new Blob([text]))
    yield
  }
  return new Blob(parts)
}

function readEnvelope(text: string): EncryptedRecoveryEnvelope {
  if (isTooLong(text)) throw new Failure('恢复包超过 256 MiB')
  let read: Record<string, unknown> | null
  try {
    read = JSON.parse(text)
  } catch {
    throw new Failure('加密恢复包不是有效 JSON')
  }
  const { salt, iv, ciphertext, ...way } = read ?? {}
  const isComplete = read && 'salt' in read && 'iv' in read && 'ciphertext' in read
  if (!isComplete || !deepEqual(way, WAY)) throw new Failure('加密恢复包版本或算法不受支持，请保留原文件')
  if (![salt, iv, ciphertext].every((value) => typeof value === 'string')) throw new Failure(INVALID)
  return read as object as EncryptedRecoveryEnvelope
}

function decodeExactly(text: string, length: number) {
  const bytes = finishNow(decodeBase64(text, INVALID, CHANGED))
  if (bytes.length !== length) throw new Failure(CHANGED)
  return bytes
}

async function deriveKey(password: string, salt: Uint8Array<ArrayBuffer>): Promise<CryptoKey> {
  validateRecoveryPassword(password)
  const secret = new TextEncoder().encode(password)
  try {
    const source = await crypto.subtle.importKey('raw', secret, 'PBKDF2', false, ['deriveKey'])
    const way = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: WAY.iterations }
    return await crypto.subtle.deriveKey(way, source, { name: 'AES-GCM', length: 256 }, false, [
      'encrypt',
      'decrypt',
    ])
  } finally {
    secret.fill(0)
  }
}

const cipherOf = (iv: Uint8Array<ArrayBuffer>, header: EnvelopeHeader): AesGcmParams => ({
  name: 'AES-GCM',
  iv,
  additionalData: new TextEncoder().encode(JSON.stringify(header)),
  tagLength: TAG_BYTES * 8,
})

async function open(
  encrypted: Uint8Array<ArrayBuffer>,
  key: CryptoKey,
  cipher: AesGcmParams,
): Promise<string> {
  let plain = new Uint8Array()
  try {
    plain = new Uint8Array(await crypto.subtle.decrypt(cipher, key, encrypted))
    return new TextDecoder('utf-8', { fatal: true }).decode(plain)
  } catch {
    throw new Failure('密码不正确或加密文件已损坏，未导入任何数据')
  } finally {
    plain.fill(0)
  }
}
