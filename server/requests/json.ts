import type { FastifyRequest } from 'fastify'
import { pause } from './in-turns'
import { Refusal } from './refusal'
import type { App } from './serve'

// No request has any use for more, and whatever compares, sorts or writes a body again could take seconds for one that has.
const MOST_LEVELS = 32
const MOST_VALUES = 100_000

/** Several bodies of that length are not read at one go. */
const LARGE = 2 ** 20

/** Takes an empty body for none: the page names the type of its content also where it sends nothing. */
export function acceptJson(scope: App, bodyLimit?: number) {
  const parse = scope.getDefaultJsonParser('error', 'error')
  const options = { parseAs: 'string', bodyLimit } as const
  scope.removeContentTypeParser('application/json')
  scope.addContentTypeParser('application/json', options, (request: FastifyRequest, body: string, done) => {
    if (!body) return done(null, null)
    if (!isSimple(body)) return done(new Refusal(400, '请求格式不正确'))
    const read = () => void parse(request, body, done)
    if (body.length < LARGE) read()
    else void pause().then(read)
  })
}

/** Counts in the text itself: by the time that it is read, the harm is done. */
function isSimple(json: string): boolean {
  let levels = 0
  let values = 0
  for (let at = 0; at < json.length; at += 1) {
    const sign = json[at]
    if (sign === '"') at = endOfText(json, at)
    else if (sign === ',') values += 1
    else if (sign === ']' || sign === '}') levels -= 1
    else if (sign === '[' || sign === '{') {
      levels += 1
      values += 1
    }
    if (levels > MOST_LEVELS || values > MOST_VALUES) return false
  }
  return true
}

function endOfText(json: string, begin: number): number {
  let end = begin
  do end = json.indexOf('"', end + 1)
  while (isEscaped(json, end))
  return end < 0 ? json.length : end
}

function isEscaped(json: string, at: number): boolean {
  let first = at
  while (json[first - 1] === '\\') first -= 1
  return (at - first) % 2 === 1
}
