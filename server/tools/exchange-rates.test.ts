import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { inspect } from 'node:util'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const ask = async () => (await household.call('GET', '/api/v1/tools/exchange-rates')).body

const MINUTE = 60_000
const NOON = new Date('2026-05-01T12:00+08:00')

let asked: (string | undefined)[] = []
let answer: object
const service = createServer((request, reply) => {
  asked.push(request.headers.authorization)
  reply.end(JSON.stringify(answer))
})
await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve))
afterAll(() => service.close())
const { port } = service.address() as AddressInfo

beforeEach(async () => {
  asked = []
  answer = { rates: { USD: 0.14, EUR: 0, JPY: 21 } }
  vi.useFakeTimers({ toFake: ['Date'], now: NOON })
  await household.restart(undefined, { ratesUrl: `http://127.0.0.1:${port}` })
})
afterEach(() => void vi.useRealTimers())

const wait = (minutes: number) => vi.setSystemTime(Date.now() + minutes * MINUTE)
const KNOWN = { success: true, rates: { USD: 0.14, JPY: 21 } }

test('the built-in rates count until the household names a service, which is asked once an hour', async () => {
  await household.restart()
  expect(await ask()).toMatchObject({ success: true, source: 'offline_benchmark', rates: { USD: 0.1388 } })
  await household.restart(undefined, { ratesUrl: `http://127.0.0.1:${port}` })
  expect(await Promise.all([ask(), ask(), ask()])).toEqual([KNOWN, KNOWN, KNOWN])
  wait(59)
  await ask()
  expect(asked).toHaveLength(1)
  wait(1)
  answer = { rates: { USD: 0.15 } }
  expect(await ask()).toEqual({ success: true, rates: { USD: 0.15 } })
})

test('a service that fails is asked again after a minute, and the last rates count until then', async () => {
  await ask()
  answer = { error: 'closed' }
  wait(61)
  const kept = { ...KNOWN, updated_at: '2026-05-01 12:00:00' }
  expect(await Promise.all([ask(), ask(), ask()])).toEqual([kept, kept, kept])
  expect(asked).toHaveLength(2)
  wait(1)
  answer = { rates: { USD: 0.15 } }
  expect(await ask()).toEqual({ success: true, rates: { USD: 0.15 } })
})

test.each([
  'http://lin:se%20cret@127.0.0.1:PORT',
  'http//lin:se%20cret@127.0.0.1',
  'http://lin:se%20cret@127.0.0.1:1',
])('the password in %s reaches the service, and never the log', async (address) => {
  const log = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await household.restart(undefined, { ratesUrl: address.replace('PORT', String(port)) })
  await ask()
  const told = asked.map((sent) => Buffer.from(sent!.replace('Basic ', ''), 'base64').toString())
  expect(told).toEqual(address.includes('PORT') ? ['lin:se cret'] : [])
  expect(inspect(log.mock.calls)).not.toMatch(/se%20cret/)
  log.mockRestore()
})
