import { once } from 'node:events'
import { connect } from 'node:net'
import { expect, test } from 'vitest'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const person = await household.register()

const deep = JSON.parse('['.repeat(2000) + ']'.repeat(2000))
const month = { period_type: 'MONTH', year: 2026, month: 5, category_id: null }

test.each([
  ['POST', '/api/auth/register', { phone: '13900000001' }],
  ['POST', '/api/auth/login', { username: 13900000001, password: 'x' }],
  ['POST', '/api/auth/verify-password', { password: null }],
  ['POST', '/api/books', { name: ['家'] }],
  ['POST', '/api/categories/tags/add', { category_name: '餐饮', tag: 1 }],
  ['PUT', '/api/preferences', { month_start_day: '1' }],
  ['PUT', '/api/preferences/scheduled-plans', [{ id: 'rent' }, null]],
  ['PUT', '/api/preferences/scheduled-plans', [{ id: 'rent', deep }]],
  ['POST', '/api/budgets/set', { ...month, category_id: 7, amount: '1' }],
  ['POST', '/api/budgets/set', { ...month, amount: { cents: 1 } }],
  ['POST', '/api/budgets/adjust', { ...month, delta: null }],
  ['POST', '/api/budgets/ai-apply', { ...month, overall_amount: 1, categories: {} }],
  ['POST', '/api/sync/batch-push', { events: 'all' }],
  ['POST', '/api/sync/mutation-status', { events: [null] }],
  ['POST', '/api/sync/cancel-mutations', { events: [{ sync_id: 5 }] }],
  ['POST', '/api/sync/recovery-snapshot', { transaction_ids: [5] }],
])('%s %s takes no body but its own', async (method, path, wrong) => {
  const headers = { authorization: `Bearer ${person.token}` }
  for (const body of [wrong, undefined, null, 'x', 5, [5]]) {
    const reply = await household.call(method, `${path}?book_id=${person.bookId}`, body, headers)
    expect([400, 422]).toContain(reply.status)
    expect(reply.body.detail).toMatch(/[一-龥]/)
  }
})

test.each([
  ['/api/sync/delta?since_seq=x', [400, '参数 since_seq 无效']],
  ['/api/sync/delta?since_seq=1&since_seq=2', [400, '参数 since_seq 无效']],
  ['/api/transactions/search?keyword=a&keyword=b', [400, '参数 keyword 无效']],
  ['/api/transactions/search?start_date=soon', [422, '请选择有效日期']],
  ['/api/transactions/search?keyword=&page_size=&cursor=', [200, undefined]],
  ['/api/transactions/month', [422, '月份无效']],
  ['/api/%zz', [400, '请求格式不正确']],
])('%s is answered with %j', async (path, answer) => {
  const { status, body } = await person.get(
    `${path}${path.includes('?') ? '&' : '?'}book_id=${person.bookId}`,
  )
  expect([status, body.detail]).toEqual(answer)
})

test('whoever is not signed in can send a few words only', async () => {
  const long = { name: 'x'.repeat(20_000) }
  for (const path of ['/api/auth/login', '/api/auth/register', '/api/nowhere']) {
    expect((await household.call('POST', path, long)).status).toBe(413)
  }
  expect((await person.post('/api/auth/verify-password', long)).status).toBe(413)
  expect((await person.post('/api/books', long)).status).not.toBe(413)
})

test('large requests are answered one after the other, also when one of their senders has gone', async () => {
  const body = JSON.stringify({ events: Array(500).fill('x'.repeat(5_000)) })
  const headers = { authorization: `Bearer ${person.token}`, 'content-type': 'application/json' }
  const push = (signal?: AbortSignal) =>
    fetch(`${household.address()}/api/sync/batch-push`, { method: 'POST', headers, body, signal })
  for (const patience of [0, 5, 10, 20, 40]) {
    const impatient = push(AbortSignal.timeout(patience)).catch(() => undefined)
    const replies = await Promise.all([push(), push(), impatient, push()])
    expect(replies.filter((reply) => reply?.status === 200).length).toBeGreaterThan(2)
  }
})

/** Sends the same so often on one line, and hangs up. */
async function sendAndGo(request: string, times: number, body = '') {
  const { hostname, port } = new URL(household.address())
  const lines = [
    `${request} HTTP/1.1`,
    'host: home',
    `authorization: Bearer ${person.token}`,
    'content-type: application/json',
    `content-length: ${Buffer.byteLength(body)}`,
  ]
  const whole = `${lines.join('\r\n')}\r\n\r\n${body}`
  await once(connect(Number(port), hostname).end(whole.repeat(times)).resume(), 'close')
}

test('whoever hangs up on several requests gets answers to the next ones', async () => {
  for (let line = 0; line < 6; line++) await sendAndGo('GET /api/books', 2)
  expect((await person.get('/api/books')).status).toBe(200)
})

test('many quick records at once hold up nobody', async () => {
  const mama = await household.register()
  let booked = 0
  const records = Array.from({ length: 60 }, async () => {
    await person.post('/api/v1/quick-record', { text: '午饭 25' })
    booked += 1
  })
  await mama.get('/api/books')
  expect(booked).toBeLessThan(30)
  await Promise.all(records)
})
