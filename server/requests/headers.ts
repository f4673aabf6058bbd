import { readOrigin } from './read-origin'
import type { App } from './serve'

/** Other addresses of the household: this server's page may reach them, and pages from there this server. */
export type Neighbours = string[]

const contentPolicy = (neighbours: Neighbours) =>
  [
    "default-src 'self'",
    ["connect-src 'self'", ...neighbours].join(' '),
    "style-src 'self' 'unsafe-inline'",
    // Notices show pictures from wherever they lie.
    "img-src 'self' blob: data: http: https:",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'self'",
    "frame-ancestors 'self'",
  ].join('; ')

export function addHeaders(app: App, neighbours: Neighbours = []) {
  const security = {
    'content-security-policy': contentPolicy(neighbours),
    'cross-origin-opener-policy': 'same-origin',
    'referrer-policy': 'same-origin',
    'x-content-type-options': 'nosniff',
  }

  app.addHook('onRequest', async (request, reply) => {
    reply.headers(security)
    if (!request.url.startsWith('/api/')) return
    reply.headers({ 'cache-control': 'no-store', vary: 'Origin' })
    const { origin } = request.headers
    if (!origin || !neighbours.includes(origin)) return
    reply.headers({
      'access-control-allow-origin': origin,
      'access-control-expose-headers':
        'ETag, X-CoinQuill-Book-ID, X-CoinQuill-Metadata-Seq, X-CoinQuill-Past, X-Export-Count',
    })
    // The browser asks first whether it may send what the page wants to send.
    if (request.method === 'OPTIONS') {
      return reply
        .headers({
          'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE',
          'access-control-allow-headers': request.headers['access-control-request-headers'] ?? '',
          'access-control-max-age': '600',
        })
        .code(204)
        .send()
    }
  })
}

/** Reads what the household has written, such as `https://a.example, http://192.168.1.5:8008`. */
export function readNeighbours(written: string): Neighbours {
  return written
    .split(/[\s,，]+/)
    .filter(Boolean)
    .map((address) => readOrigin('HEHE_ORIGINS', address))
}
