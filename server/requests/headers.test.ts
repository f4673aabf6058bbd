/*
 * Checks which origins may read this server's answers, first without neighbours and then after a
 * restart that names two.
 */
import { expect, test } from 'vitest'
import { startHousehold } from '../testing/household'
import { readNeighbours } from './headers'

const household = await startHousehold()
const NEIGHBOUR = 'https://summer-house.example'

const ask = async (origin: string, method = 'GET') => {
  const asked = { origin, 'access-control-request-headers': 'authorization' }
  const { status, headers } = await household.call(method, '/api/health', undefined, asked)
  return [status, headers.get('access-control-allow-origin'), headers.get('access-control-allow-headers')]
}

test('pages from the household’s other addresses may use this server, and no others', async () => {
  // The request itself is answered; without the header, a browser keeps the answer from the page.
  expect(await ask(NEIGHBOUR)).toEqual([200, null, null])
  // The slash at the end is written on purpose: a browser's `Origin` has none, so it must be gone
  // before the two are compared.
  const neighbours = readNeighbours(`${NEIGHBOUR}/, http://192.168.1.5:8008`)
  await household.restart(undefined, { neighbours })
  expect(await ask(NEIGHBOUR)).toEqual([200, NEIGHBOUR, null])
  expect(await ask(NEIGHBOUR, 'OPTIONS')).toEqual([204, NEIGHBOUR, 'authorization'])
  // A stranger's preflight is not answered by the hook and ends at the 404.
  expect(await ask('https://elsewhere.example', 'OPTIONS')).toEqual([404, null, null])

  const { headers } = await household.call('GET', '/')
  expect(headers.get('content-security-policy')).toContain(
    `connect-src 'self' ${NEIGHBOUR} http://192.168.1.5:8008;`,
  )
  expect(() => readNeighbours('summer-house')).toThrow('summer-house')
})
