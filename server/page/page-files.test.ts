import { brotliCompressSync, gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { startHousehold } from '../testing/household'

const LASTING = 'public, max-age=31536000, immutable'
const household = await startHousehold({
  'index.html.gz': gzipSync('<title>page</title>'),
  'sw.js': 'worker',
  'assets/index-Bx3_9f-a.js': 'script',
  'assets/index-Bx3_9f-a.js.br': brotliCompressSync('script'),
  'assets/skins/wallpaper-mountain.png': 'picture',
})

test.each([
  ['/', 'no-cache'],
  ['/?modal=auth', 'no-cache'],
  ['/index.html', 'no-cache'],
  ['/sw.js', 'no-cache'],
  ['/assets/index-Bx3_9f-a.js', LASTING],
  ['/assets/skins/wallpaper-mountain.png', 'no-cache'],
])('%s is served, cached as %s', async (path, caching) => {
  const { status, headers } = await household.call('GET', path)
  expect([status, headers.get('cache-control')]).toEqual([200, caching])
  expect(headers.get('content-security-policy')).toContain("default-src 'self'")
})

test.each(['/assets/gone-12345678.js', '/assets', '/ledger', '/../data/ledger.db', '/%2e%2e/data/ledger.db'])(
  '%s is not found',
  async (path) => {
    const { status, body } = await household.call('GET', path)
    expect([status, body]).toEqual([404, { detail: '没有找到请求的内容' }])
  },
)

test('a request that makes no sense gets a sentence, not the inside of the server', async () => {
  const broken = await fetch(`${household.address()}/api/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: '{',
  })
  expect([broken.status, await broken.json()]).toEqual([400, { detail: '请求格式不正确' }])
})

test.each([
  ['/', 'gzip, br', 'gzip', '<title>page</title>'],
  ['/', 'identity', null, '<title>page</title>'],
  ['/assets/index-Bx3_9f-a.js', 'gzip, br', 'br', 'script'],
  ['/assets/index-Bx3_9f-a.js', 'gzip', null, 'script'],
  ['/sw.js', 'gzip, br', null, 'worker'],
])('%s arrives for %s as %s', async (path, readable, encoding, content) => {
  const { headers, body } = await household.call('GET', path, undefined, { 'accept-encoding': readable })
  expect([headers.get('content-encoding'), body]).toEqual([encoding, content])
  expect(headers.get('cache-control')).toBe(path.startsWith('/assets') ? LASTING : 'no-cache')
  expect([headers.get('vary'), headers.get('content-type')]).toEqual([
    'accept-encoding',
    expect.stringMatching(/html|javascript/),
  ])
})

test('long answers are compressed for those who can read them', async () => {
  const person = await household.register()
  const categories = (readable: string) =>
    person.get(`/api/categories?book_id=${person.bookId}`, { 'accept-encoding': readable })
  const [short, long] = [await categories('br, gzip'), await categories('gzip;q=0')]
  expect([short, long].map(({ headers }) => headers.get('content-encoding'))).toEqual(['gzip', null])
  expect(short.body).toEqual(long.body)
  expect(short.body).toHaveLength(39)
})
