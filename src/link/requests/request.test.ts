import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { listen } from '@/platform/events'
import { setAuthToken } from '../login/change-login'
import { getAuthToken, isRemoteAuthRequired } from '../login/credentials'
import { apiFetch } from './request'
import { answerRequests, emptyDevice, later, refusal, signInHere } from '../test-household'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

describe('a 401', () => {
  const wrongPin = { detail: { code: 'INVALID_VAULT_PIN' } }

  test.each([
    ['/api/books', {}, {}, true],
    ['/api/auth/me', {}, {}, true],
    ['/api/auth/verify-password', {}, {}, false],
    ['/api/v1/portfolio/vault/verify-pin', wrongPin, {}, false],
    ['/api/v1/quick-record', {}, { Authorization: 'Bearer a personal token' }, false],
  ])('to %s with the body %j and the headers %j ends the login: %s', async (path, body, headers, ends) => {
    const expired = vi.fn()
    const stop = listen('auth:remote-expired', expired)
    answerRequests({ [`GET ${path}`]: refusal(401, body) })
    expect((await apiFetch(path, { headers: headers as HeadersInit })).status).toBe(401)
    stop()
    expect(isRemoteAuthRequired()).toBe(ends)
    expect(expired).toHaveBeenCalledTimes(ends ? 1 : 0)
  })

  test('to an older login leaves the new one alone', async () => {
    const reply = later<Response>()
    answerRequests({ 'GET /api/books': () => reply.promise })
    const asked = apiFetch('/api/books')
    await setAuthToken('token-2')
    reply.settle(refusal(401))
    await asked
    expect(getAuthToken()).toBe('token-2')
  })
})

test('nobody waits for ever over a dead line, whatever they have asked', async () => {
  const limit = new AbortController()
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal)
  onTestFinished(() => timeout.mockRestore())
  const sent = answerRequests({ 'POST /api/import/csv-upload': {} })
  await apiFetch('/api/import/csv-upload', { method: 'POST' })
  expect(sent[0]!.signal).toBe(limit.signal)
})

test('an expired login is answered on the device, and may still ask who it is', async () => {
  const sent = answerRequests({ 'GET /api/books': refusal(401), 'GET /api/auth/me': {} })
  await apiFetch('/api/books')
  const reply = await apiFetch('/api/accounts')
  expect(reply.status).toBe(401)
  expect(await reply.json()).toMatchObject({
    error: { code: 'REMOTE_AUTH_REQUIRED' },
    detail: { message: '云端登录已过期，本机仍可记账；请重新登录后继续同步' },
  })
  await apiFetch('/api/auth/me')
  expect(sent.map(({ path }) => path)).toEqual(['/api/books', '/api/auth/me'])
})
