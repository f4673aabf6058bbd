import files from '@fastify/static'
import type { App } from '../requests/serve'

/** The build writes files under a name of their content directly into `assets`; other names outlive their content. */
const NAMED_BY_CONTENT = /^\/assets\/[^/]+-[\w-]{8}\.\w+(\.br|\.gz)?$/

/** Serves the built page at `/` and its files under their names. What it lacks is not found, never the page instead. */
export function pageFiles(app: App, pageFolder: string) {
  app.register(files, {
    root: pageFolder,
    cacheControl: false,
    dotfiles: 'ignore',
    preCompressed: true,
    setHeaders(response, path) {
      const lasting = NAMED_BY_CONTENT.test(path.slice(pageFolder.length).replaceAll('\\', '/'))
      response.setHeader('cache-control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache')
      response.setHeader('vary', 'accept-encoding')
    },
  })
}
