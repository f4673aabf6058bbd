import { expect, test } from 'vitest'
import { startHousehold } from '../testing/household'

const household = await startHousehold({
  'sw.js': 'worker',
  'assets/index-Bx3_9f-a.js': 'script',
  'assets/skins/wallpaper-mountain.png': 'picture',
})

test.each([
  ['/', 'no-cache'],
  ['/?modal=auth', 'no-cache'],
  ['/index.html', 'no-cache'],
  ['/sw.js', 'no-cache'],
  ['/assets/index-Bx3_9f-a.js', 'public, max-age=31536000, immutable'],
  ['/assets/skins/wallpaper-mountain.png', 'no-cache'],
])('%s is served, cached as %s', async (path, caching) => {
  const { status, headers } = await household.call('GET', path)
  expect([status, headers.get('cache-control')]).toEqual([200, caching])
  expect(headers.get('content-security-policy')).toContain("default-src 'self'")
})

test.each([
  '/assets/gone-12345678.js',
  '/assets',
  '/ledger/x',
  '/../data/ledger.db',
  '/%2e%2e/data/ledger.db',
])('%s is not found', async (path) => {
  const { status, body } = await household.call('GET', path)
  expect([status, body]).toEqual([404, { detail: '没有找到请求的内容' }])
})

test('a request that makes no sense gets a sentence, not the inside of the server', async () => {
  const broken = await fetch(`${household.address()}/api/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: '{',
  })
  expect([broken.status, await broken.json()]).toEqual([400, { detail: '请求格式不正确' }])
})
