import type { App } from './routes'

/** Takes an empty body for none: the page names the type of its content also where it sends nothing. */
export function acceptEmptyJson(app: App) {
  const parse = app.getDefaultJsonParser('error', 'error')
  app.addContentTypeParser<string>('application/json', { parseAs: 'string' }, (request, body, done) => {
    if (body) void parse(request, body, done)
    else done(null, null)
  })
}
