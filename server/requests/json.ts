import { hasLevels } from './levels'
import { Refusal } from './refusal'
import type { App } from './serve'

/** Beyond thousands of levels a body can still be read, but neither compared nor written again. */
const MOST_LEVELS = 1_000

/** Takes an empty body for none: the page names the type of its content also where it sends nothing. */
export function acceptJson(scope: App, bodyLimit?: number) {
  const parse = scope.getDefaultJsonParser('error', 'error')
  const options = { parseAs: 'string', bodyLimit } as const
  scope.removeContentTypeParser('application/json')
  scope.addContentTypeParser<string>('application/json', options, (request, body, done) => {
    if (!body) return done(null, null)
    void parse(request, body, (error, value) => {
      if (hasLevels(value, MOST_LEVELS)) done(error, value)
      else done(new Refusal(400, '请求格式不正确'))
    })
  })
}
