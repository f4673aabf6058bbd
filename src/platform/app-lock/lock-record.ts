import { Failure } from '@/base/failure'
import { appStorage } from '../app-storage'
import { deriveLockDigest, ITERATIONS, randomHex } from './lock-digest'

export type LockMode = 'pin' | 'gesture'

/** What the device keeps of the lock: enough to know the PIN again, and not to tell it. */
export interface AppLockConfig {
  version: 2
  mode: LockMode
  salt: string
  digest: string
  /** Null where an older version has set the lock. */
  recovery: string | null
  iterations: number
}

const KEY = 'cq_app_lock_v2'

// A visitor by the private page neither meets the lock of this browser's owner nor leaves one.
export const readRecordText = () => appStorage.getItem(KEY)
export const holdsRecord = () => readRecordText() !== null
export const storeRecord = (record: AppLockConfig) => appStorage.setItem(KEY, JSON.stringify(record))
export const removeRecord = () => appStorage.removeItem(KEY)

/** A record that cannot be read keeps the ledger locked. */
export function readRecord(): AppLockConfig | undefined {
  const text = readRecordText()
  if (text === null) return undefined
  const record = parse(text)
  if (!isComplete(record)) throw new Failure('本机锁版本或参数无效，原账目未删除')
  return record
}

export async function createRecord(mode: LockMode, secret: string, recoveryCode?: string) {
  const salt = randomHex()
  const [digest, recovery] = await Promise.all([
    deriveLockDigest(secret, salt),
    recoveryCode === undefined ? null : deriveLockDigest(recoveryCode, salt),
  ])
  return { version: 2, mode, salt, digest, recovery, iterations: ITERATIONS } satisfies AppLockConfig
}

function parse(text: string) {
  try {
    return JSON.parse(text)
  } catch {
    throw new Failure('本机锁配置损坏，原账目未删除；请保留应用数据并联系支持')
  }
}

const isComplete = (record: AppLockConfig | null): record is AppLockConfig =>
  record?.version === 2 &&
  ['pin', 'gesture'].includes(record.mode) &&
  isHex(record.salt, 32) &&
  isHex(record.digest, 64) &&
  (record.recovery === null || isHex(record.recovery, 64)) &&
  record.iterations === ITERATIONS

const isHex = (value: unknown, length: number) =>
  typeof value === 'string' && value.length === length && /^[\da-f]+$/.test(value)
