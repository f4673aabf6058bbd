import type { App } from './routes'

/** Takes an empty body for none: the page names the type of its content also where it sends nothing. */
export function acceptJson(scope: App, bodyLimit?: number) {
  const parse = scope.getDefaultJsonParser('error', 'error')
  const options = { parseAs: 'string', bodyLimit } as const
  scope.removeContentTypeParser('application/json')
  scope.addContentTypeParser<string>('application/json', options, (request, body, done) => {
    if (body) void parse(request, body, done)
    else done(null, null)
  })
}
