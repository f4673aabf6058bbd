/*
 * Tries the vault against a fake server on an emptied device. `usePortfolioVault` hands out the
 * same instance to every test, so each one signs in a new person instead of building a new vault.
 * Answers held back with `later` make room for a lock, another login or another book in the middle
 * of a request.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getVaultToken } from '@/link/login/privileges'
import { logout } from '@/link/login/change-login'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '@/link/test-household'
import { announce } from '@/platform/events'
import { setActiveBook } from '@/storage/active-book'
import { usePortfolioVault } from './use-portfolio-vault'

const STATUS = 'GET /api/v1/portfolio/vault/status'
const VERIFY = 'POST /api/v1/portfolio/vault/verify-pin'
const SUMMARY = 'GET /api/v1/portfolio/summary'
const opened = { success: true, vault_token: 'open sesame' }

let people = 0

/** Somebody whom this device has never seen, and their vault. */
async function newcomer() {
  // The counter gives a fresh id and token each time, `user 1`, then `user 2`, so nothing kept for
  // an earlier person applies.
  await signInHere({ userId: `user ${++people}`, token: `token ${people}` })
  return usePortfolioVault()
}

beforeEach(() => {
  emptyDevice()
  answerRequests({})
})
// The last cases replace the clock, and it would otherwise stand still for the case that follows.
afterEach(() => vi.useRealTimers())

test.each([
  ['the vault was locked', () => usePortfolioVault().lockVault()],
  ['they signed out', () => logout()],
  ['the application was locked', () => announce('cq:vault-locked')],
  ['somebody else signed in', () => signInHere({ userId: 'somebody else', token: 'their token' })],
])('a late answer does not open the vault when %s', async (_, happens) => {
  const vault = await newcomer()
  const answer = later<object>()
  answerRequests({ [VERIFY]: () => answer.promise })
  // The vault is open beforehand, so the test also shows that the token already held is gone, not
  // merely that no new one came.
  vault.unlockVault('an earlier one')
  const taken = vault.verifyVaultPin('1234')
  // The event falls between the request and its answer, which is a valid one.
  await happens()
  answer.settle(opened)
  expect(await taken).toBe(false)
  expect([vault.isUnlocked.value, getVaultToken()]).toEqual([false, undefined])
})

test('a typo leaves an open vault open, and only other reasons are kept in words', async () => {
  const vault = await newcomer()
  vault.unlockVault('token')
  const detail = { code: 'INVALID_VAULT_PIN', message: '密码错误' }
  answerRequests({ [VERIFY]: refusal(400, { detail }) })
  // The array is evaluated from left to right, so `pinError` is read after the answer has come.
  expect([await vault.verifyVaultPin('0000'), vault.pinError.value]).toEqual([false, ''])
  answerRequests({ [VERIFY]: refusal(429, { detail: '请 5 秒后再试' }) })
  expect([await vault.verifyVaultPin('0000'), vault.pinError.value]).toEqual([false, '请 5 秒后再试'])
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  expect(await vault.verifyVaultPin('1234')).toBe(false)
  expect(vault.pinError.value).toContain('网络连接异常')
  // A wrong PIN, a 429 and a lost connection have all failed by now, and none of them locked it.
  expect(vault.isUnlocked.value).toBe(true)
})

test('without an answer nobody is asked for a first PIN', async () => {
  const vault = await newcomer()
  // Not knowing is an error here, not a `false`, which would lead to setting a first PIN.
  await expect(vault.knowPin()).rejects.toThrow('金库需要联网才能打开')
  const status = later<object>()
  answerRequests({ [STATUS]: () => status.promise })
  const hasPin = vault.knowPin()
  status.settle({ has_pin: true })
  expect(await hasPin).toBe(true)
  answerRequests({})
  // Once told, it needs no further answer from the server, but this does not carry over to the
  // next person.
  expect(await vault.knowPin()).toBe(true)
  await newcomer()
  await expect(vault.knowPin()).rejects.toThrow()
})

test('where only the answer to a first PIN was lost, the vault asks for that PIN', async () => {
  const vault = await newcomer()
  answerRequests({ [STATUS]: { has_pin: false } })
  expect(await vault.knowPin()).toBe(false)
  // The request fails with 502 although the status already reports a PIN, as if it had been kept
  // and only the reply lost.
  answerRequests({ 'POST /api/v1/portfolio/vault/set-pin': refusal(502), [STATUS]: { has_pin: true } })
  expect(await vault.setVaultPin('1234')).toBe(false)
  await until(() => vault.hasPinSet.value)
})

test('another book has other investments', async () => {
  const vault = await newcomer()
  answerRequests({ [SUMMARY]: { total_valuation: 5 } })
  vault.unlockVault('token')
  await until(() => vault.vaultTotalValuation.value === 5)
  const answer = later<object>()
  answerRequests({ [SUMMARY]: () => answer.promise })
  setActiveBook('book-2')
  await flushPromises()
  // The figure of the former book goes before the new one arrives: 5, then 0, then 7.
  expect(vault.vaultTotalValuation.value).toBe(0)
  answer.settle({ total_valuation: 7 })
  await until(() => vault.vaultTotalValuation.value === 7)
  vault.lockVault()
})

test('the figures go with the lock, also when the server has locked the vault', async () => {
  const vault = await newcomer()
  answerRequests({ [SUMMARY]: { total_valuation: 5, holdings_count: 1 } })
  vault.unlockVault('token')
  await until(() => vault.vaultTotalValuation.value === 5)
  // 423 is the HTTP status for a locked resource; the refresh takes it as a lock of its own.
  answerRequests({ [SUMMARY]: refusal(423) })
  await vault.refreshVaultSummary()
  expect([vault.isUnlocked.value, vault.vaultTotalValuation.value]).toEqual([false, 0])
})

// The limit is 180 s, so 179 stays open and 181 locks. A clock set back by an hour locks too,
// because the distance is taken without its sign.
test.each([
  [179, true],
  [181, false],
  [-3600, false],
])('hidden for %i s by the clock, it is still open: %s', async (seconds, isOpen) => {
  const vault = await newcomer()
  vault.unlockVault('token')
  // Only `Date` is replaced. The real three-minute timer does not run out during the test, so the
  // lock must come from comparing times on return.
  vi.useFakeTimers({ toFake: ['Date'] })
  const hidden = vi.spyOn(document, 'hidden', 'get')
  const show = (isShown: boolean) => {
    hidden.mockReturnValue(!isShown)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  show(false)
  // The timers of hidden pages may stand still.
  vi.setSystemTime(Date.now() + seconds * 1000)
  show(true)
  await flushPromises()
  expect(vault.isUnlocked.value).toBe(isOpen)
  vault.lockVault()
})
