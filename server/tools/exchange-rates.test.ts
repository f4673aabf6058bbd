import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, expect, test } from 'vitest'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const ask = async () => (await household.call('GET', '/api/v1/tools/exchange-rates')).body

let asked = 0
let answer: object = { rates: { USD: 0.14, EUR: 0, JPY: 21 } }
const service = createServer((_request, reply) => {
  asked++
  reply.end(JSON.stringify(answer))
})
await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve))
afterAll(() => service.close())
const ratesUrl = `http://127.0.0.1:${(service.address() as AddressInfo).port}`

test('the built-in rates count until the household names a service, which is asked once an hour', async () => {
  expect(await ask()).toMatchObject({ success: true, source: 'offline_benchmark', rates: { USD: 0.1388 } })
  await household.restart(undefined, { ratesUrl })
  await ask()
  expect(await ask()).toEqual({ success: true, rates: { USD: 0.14, JPY: 21 } })
  expect(asked).toBe(1)
  answer = { error: 'closed' }
  await household.restart(undefined, { ratesUrl })
  expect(await ask()).toHaveProperty('source', 'offline_benchmark')
})
