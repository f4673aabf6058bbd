import type { FastifyRequest } from 'fastify'
import { hasLevels } from './levels'
import { Refusal } from './refusal'
import type { App } from './serve'

/** Beyond thousands of levels a body can still be read, but neither compared nor written again. */
const MOST_LEVELS = 1_000

/** Larger bodies are read one after the other: until it is answered, each may take twenty times its size in the memory. */
const LARGE = 2 ** 20

/** Takes an empty body for none: the page names the type of its content also where it sends nothing. */
export function acceptJson(scope: App, bodyLimit?: number) {
  const parse = scope.getDefaultJsonParser('error', 'error')
  const waitForTurn = takeTurns(scope)
  const options = { parseAs: 'string', bodyLimit } as const
  scope.removeContentTypeParser('application/json')
  const read = async (request: FastifyRequest, body: string) => {
    if (!body) return null
    if (body.length > LARGE) await waitForTurn(request)
    const value = await new Promise((resolve, reject) => {
      void parse(request, body, (error, parsed) => (error ? reject(error) : resolve(parsed)))
    })
    if (!hasLevels(value, MOST_LEVELS)) throw new Refusal(400, '请求格式不正确')
    return value
  }
  scope.addContentTypeParser('application/json', options, read)
}

/** Lets a request go on when the one before it is answered. */
function takeTurns(scope: App) {
  const endings = new WeakMap<FastifyRequest, () => void>()
  let latest = Promise.resolve()
  scope.addHook('onSend', async (request) => endings.get(request)?.())
  return async (request: FastifyRequest) => {
    const former = latest
    latest = new Promise((resolve) => void endings.set(request, resolve))
    await former
  }
}
