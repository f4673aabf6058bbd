import { Failure } from '@/base/failure'
import { isAppLockConfigured, lockGeneration, setAppLocked } from '../app-lock'
import { announce } from '../events'
import { countFailure, forgetFailures, secondsToWait } from './attempts'
import { deriveLockDigest, isSameText, randomHex } from './lock-digest'
import {
  createRecord,
  readRecord,
  readRecordText,
  removeRecord,
  storeRecord,
  type AppLockConfig,
  type LockMode,
} from './lock-record'
import { readOlderLock, removeOlderLock } from './older-lock'

// Who may open the ledger, and change the lock. All of it works without a network.

let checking = false

/** How the lock is opened. A record that cannot be read is reported by the attempt to unlock it. */
export function getAppLockMode(): LockMode {
  try {
    return (readRecord() ?? readOlderLock())?.mode ?? 'pin'
  } catch {
    return 'pin'
  }
}

/** The gesture is typed as its dots from 0 to 8, joined by commas. */
export async function unlockApp(input: string, useRecovery = false): Promise<void> {
  if (checking) throw new Failure('正在验证，请稍候')
  const seconds = secondsToWait()
  if (seconds) throw new Failure(`尝试过多，请 ${seconds} 秒后重试`)
  checking = true
  try {
    await check(input, useRecovery)
  } finally {
    checking = false
  }
  forgetFailures()
  setAppLocked(false)
}

async function check(input: string, useRecovery: boolean) {
  const isUnchanged = watchLock()
  const record = readRecord()
  const older = record ? undefined : readOlderLock()
  if (!record && !older) throw new Failure('尚未配置本机锁')

  const isRight = record
    ? await opens(record, input, useRecovery)
    : !useRecovery && isSameText(input, older!.secret)
  if (!isUnchanged()) throw new Failure('本机锁状态已变化，请重新验证')
  if (!isRight) {
    countFailure()
    throw new Failure('解锁信息不正确，请重试')
  }
  if (!older) return
  const renewed = await createRecord(older.mode, older.secret)
  if (!isUnchanged()) throw new Failure('本机锁已变化，请重试')
  try {
    replaceLock(renewed)
  } catch {
    // The device has no room for it: the older lock stays, and opens all the same.
  }
}

async function opens({ salt, digest, recovery }: AppLockConfig, input: string, useRecovery: boolean) {
  if (!useRecovery) return isSameText(await deriveLockDigest(input, salt), digest)
  return recovery !== null && isSameText(await deriveLockDigest(normaliseCode(input), salt), recovery)
}

/** Sets the lock, or changes it for whoever knows the present one. */
export async function setAppLockPin(pin: string, currentInput: string, recoveryCode: string) {
  if (!/^\d{6,12}$/.test(pin)) throw new Failure('请设置 6–12 位数字 PIN')
  if (!isRecoveryCode(recoveryCode)) throw new Failure('请先生成并保存本机锁恢复码')
  if (isAppLockConfigured()) await unlockApp(currentInput, isRecoveryCode(currentInput))
  const isUnchanged = watchLock()
  const record = await createRecord('pin', pin, normaliseCode(recoveryCode))
  if (!isUnchanged()) throw new Failure('本机锁已变化，请重新设置')
  replaceLock(record)
  lockChanged()
}

export async function disableAppLock(input: string) {
  await unlockApp(input, isRecoveryCode(input))
  removeRecord()
  removeOlderLock()
  lockChanged()
}

/** In groups of four, to be written down. */
export const generateLockRecoveryCode = () => randomHex().match(/.{4}/g)!.join('-')

function replaceLock(record: AppLockConfig) {
  storeRecord(record)
  removeOlderLock()
}

function lockChanged() {
  forgetFailures()
  setAppLocked(false)
  announce('security-lock-changed')
}

/** Tells after a wait whether the lock is still the same, and nobody has locked or unlocked meanwhile. */
function watchLock() {
  const before = describeLock()
  return () => describeLock() === before
}

const describeLock = () => JSON.stringify([lockGeneration(), readRecordText(), readOlderLock()])

const normaliseCode = (typed: string) => typed.replaceAll('-', '').trim().toLowerCase()
const isRecoveryCode = (typed: string) => /^[\da-f]{32}$/.test(normaliseCode(typed))
