import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { appLocked, isAppLockConfigured, lockApp, setAppLocked } from '../app-lock'
import { deriveLockDigest } from './lock-digest'
import { disableAppLock, generateLockRecoveryCode, getAppLockMode, setAppLockPin, unlockApp } from './unlock'

// One test has a full device.
vi.mock(import('../app-storage'), async (original) => ({
  ...(await original()),
  get appStorage() {
    return localStorage
  },
}))

const PIN = '246810'
const CODE = generateLockRecoveryCode()
const WRONG = '解锁信息不正确，请重试'
const CHANGED = '本机锁状态已变化，请重新验证'
const RECORD = 'cq_app_lock_v2'

/** Made once: each digest takes its time. */
let record = ''

beforeAll(async () => {
  localStorage.clear()
  await setAppLockPin(PIN, '', CODE)
  record = localStorage.getItem(RECORD)!
})

beforeEach(() => {
  localStorage.clear()
  localStorage.setItem(RECORD, record)
  setAppLocked(true)
})

afterEach(() => void vi.unstubAllGlobals())

const failures = () => JSON.parse(localStorage.getItem('cq_app_lock_attempts') ?? '{"count":0}').count
const refusal = (deed: Promise<void>) =>
  deed.then(
    () => '',
    (error: Error) => error.message,
  )

test('the digest is that of PBKDF2 with SHA-256 and 600,000 rounds', async () => {
  const { pbkdf2Sync } = await import('node:crypto')
  const salt = '00112233445566778899aabbccddeeff'
  const expected = pbkdf2Sync('桂花2027', Buffer.from(salt, 'hex'), 600_000, 32, 'sha256').toString('hex')
  expect(await deriveLockDigest('桂花2027', salt)).toBe(expected)
})

test.each([
  ['the PIN', PIN, false, ''],
  ['another PIN', '135790', false, WRONG],
  ['nothing', '', false, WRONG],
  ['the recovery code', CODE, true, ''],
  ['the recovery code without dashes, in capitals', ` ${CODE.replaceAll('-', '').toUpperCase()} `, true, ''],
  ['the recovery code where the PIN belongs', CODE, false, WRONG],
  ['the PIN where the recovery code belongs', PIN, true, WRONG],
])('with %s', async (_, input, useRecovery, expected) => {
  expect(await refusal(unlockApp(input, useRecovery))).toBe(expected)
  expect([appLocked.value, failures()]).toEqual(expected ? [true, 1] : [false, 0])
})

test('no lock opens for what was typed before it was locked again or changed elsewhere', async () => {
  const first = refusal(unlockApp(PIN))
  expect(await refusal(unlockApp(PIN))).toBe('正在验证，请稍候')
  lockApp()
  expect(await first).toBe(CHANGED)

  const second = refusal(unlockApp('135790'))
  localStorage.setItem(RECORD, record.replace('"pin"', '"gesture"'))
  expect(await second).toBe(CHANGED)
  expect([appLocked.value, failures()]).toEqual([true, 0])
})

test('a waiting lock asks nobody', async () => {
  localStorage.setItem('cq_app_lock_attempts', JSON.stringify({ count: 7, until: Date.now() + 3500 }))
  expect(await refusal(unlockApp(PIN))).toBe('尝试过多，请 4 秒后重试')
  expect([appLocked.value, failures()]).toEqual([true, 7])
})

test.each([
  ['{broken', '本机锁配置损坏，原账目未删除；请保留应用数据并联系支持'],
  ['null', '本机锁版本或参数无效，原账目未删除'],
  ['{"iterations":1}', '本机锁版本或参数无效，原账目未删除'],
  ['{"salt":"ABCDEF"}', '本机锁版本或参数无效，原账目未删除'],
  ['{"recovery":""}', '本机锁版本或参数无效，原账目未删除'],
])('a record with %s stays locked', async (change, expected) => {
  const text = change.includes(':')
    ? JSON.stringify({ ...JSON.parse(record), ...JSON.parse(change) })
    : change
  localStorage.setItem(RECORD, text)
  expect([isAppLockConfigured(), getAppLockMode()]).toEqual([true, 'pin'])
  expect(await refusal(unlockApp(PIN))).toBe(expected)
  expect([appLocked.value, failures(), localStorage.getItem(RECORD)]).toEqual([true, 0, text])
})

test.each([
  ['PIN', { cq_lock_mode: 'pin', cq_lock_pwd: 'abc1' }, 'pin', 'abc1'],
  ['gesture', { cq_lock_pattern: '0-1-2-5' }, 'gesture', '0,1,2,5'],
  ['gesture under its other name', { cq_lock_mode: 'x', cq_lock_gesture: ' 0,1,2,5' }, 'gesture', '0,1,2,5'],
])('an older %s opens once as before, and is then kept as a digest', async (_, stored, mode, secret) => {
  localStorage.removeItem(RECORD)
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value)
  expect([isAppLockConfigured(), getAppLockMode()]).toEqual([true, mode])
  expect(await refusal(unlockApp(CODE, true))).toBe(WRONG)
  await unlockApp(secret)
  expect(Object.keys(localStorage)).toEqual([RECORD])
  expect(JSON.parse(localStorage.getItem(RECORD)!)).toMatchObject({ mode, recovery: null })
  lockApp()
  await unlockApp(secret)
  expect(appLocked.value).toBe(false)
})

test('an older lock that names no secret is none', async () => {
  localStorage.removeItem(RECORD)
  localStorage.setItem('cq_lock_pattern', '1')
  expect(isAppLockConfigured()).toBe(false)
  expect(await refusal(unlockApp('1'))).toBe('尚未配置本机锁')
})

test('a full device keeps its older lock and opens', async () => {
  localStorage.removeItem(RECORD)
  localStorage.setItem('cq_lock_pattern', '0-1-2-5')
  const device = localStorage
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => device.getItem(key),
    removeItem: (key: string) => device.removeItem(key),
    setItem() {
      throw new DOMException('full', 'QuotaExceededError')
    },
  })
  await unlockApp('0,1,2,5')
  expect([appLocked.value, localStorage.getItem('cq_lock_pattern')]).toEqual([false, '0-1-2-5'])
})

test.each([
  ['12345', PIN, CODE, '请设置 6–12 位数字 PIN'],
  ['1234567890123', PIN, CODE, '请设置 6–12 位数字 PIN'],
  ['12345六', PIN, CODE, '请设置 6–12 位数字 PIN'],
  ['123456', PIN, '', '请先生成并保存本机锁恢复码'],
  ['123456', '135790', CODE, WRONG],
])('the PIN %s is not set by someone with %s and the code "%s"', async (pin, current, code, expected) => {
  expect(await refusal(setAppLockPin(pin, current, code))).toBe(expected)
  expect([localStorage.getItem(RECORD), failures()]).toEqual([record, expected === WRONG ? 1 : 0])
})

test('a new PIN and its code take the place of the former ones, and the code removes the lock', async () => {
  const code = generateLockRecoveryCode()
  await setAppLockPin('123456789012', CODE, code)
  expect(await refusal(unlockApp(PIN))).toBe(WRONG)
  expect(await refusal(unlockApp(CODE, true))).toBe(WRONG)
  await disableAppLock(code)
  expect([isAppLockConfigured(), localStorage.length]).toEqual([false, 0])
})
