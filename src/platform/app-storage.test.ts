import { afterEach, beforeEach, expect, test, vi } from 'vitest'

beforeEach(() => {
  localStorage.clear()
  vi.resetModules()
})

afterEach(() => void vi.unstubAllGlobals())

test('nobody is signed in without a token', async () => {
  const { getUserKey, storedUserId } = await import('./app-storage')
  localStorage.setItem('cq_user', '{"id":7}')
  expect([storedUserId(), getUserKey()]).toEqual(['', 'guest'])
  localStorage.setItem('cq_token', 'token')
  expect([storedUserId(), getUserKey()]).toEqual(['7', '7'])
})

test.each(['{broken', 'null', '{}', '{"id":null}'])('the stored user %s has no id', async (user) => {
  const { storedUserId } = await import('./app-storage')
  localStorage.setItem('cq_token', 'token')
  localStorage.setItem('cq_user', user)
  expect(storedUserId()).toBe('')
})

test.each(['/admin-console/', `/ledger/${'k'.repeat(24)}/`])(
  '%s keeps no login on the device',
  async (page) => {
    vi.stubGlobal('location', new URL(page, 'https://example.test'))
    const { appStorage, storedUserId } = await import('./app-storage')
    appStorage.setItem('cq_token', 'token')
    appStorage.setItem('cq_user', '{"id":"operator"}')
    expect([storedUserId(), localStorage.length]).toEqual(['operator', 0])
    appStorage.removeItem('cq_token')
    expect([storedUserId(), appStorage.getItem('cq_token')]).toEqual(['', null])
  },
)
