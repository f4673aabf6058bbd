import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { say } from '../../testing/chat'
import { openConsole } from '../../testing/console'
import { startFakeModel, type Turn } from '../../testing/fake-model'
import { startHousehold } from '../../testing/household'

const KEY = 'sk-secret-key'
const AI = '/api/v1/admin/ai'

// Their output is for operators.
vi.spyOn(process.stdout, 'write').mockReturnValue(true)
vi.spyOn(console, 'warn').mockReturnValue()
// At noon of UTC+8, when models cost more.
vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-17T04:00:00Z') })

const [household, fake, builtIn] = await Promise.all([startHousehold(), startFakeModel(), startFakeModel()])
afterAll(fake.stop)
afterAll(builtIn.stop)
const model = { url: builtIn.url, name: 'built-in' }
await household.restart(undefined, { model })
const person = await household.register()
await person.post('/api/v1/quick-record', { text: '打车 30' })
const operator = await openConsole(household)
const { recovery_codes } = (await operator.unlock()).body.data

const send = (method: string, path: string, body?: object) =>
  household.call(method, AI + path, body, operator.headers)

async function addProvider(more: object = {}) {
  const { body } = await send('POST', '/providers', {
    name: 'deep thought',
    provider_type: 'openai_compatible',
    base_url: `${fake.url}/`,
    model: 'small',
    api_key: ` ${KEY} `,
    capabilities: [],
    enabled: true,
    ...more,
  })
  return body.id as string
}

async function route(capability: string, provider_id: string, more: object = {}) {
  const chosen = { provider_id, model: 'large', priority: 100, timeout_ms: 45_000, max_attempts: 1, ...more }
  expect(await send('PUT', `/routes/${capability}`, { routes: [chosen] })).toMatchObject({ status: 200 })
}

beforeEach(async () => {
  for (const { id } of (await send('GET', '/providers')).body) await send('DELETE', `/providers/${id}`)
  for (const { requests } of [fake, builtIn]) requests.splice(0)
})

const REPORT: Turn = { calls: [['report_month', { month: '2027-03' }]] }

test.each([
  ['openai_compatible', '/v1', '/v1/chat/completions', { authorization: `Bearer ${KEY}` }],
  ['ollama', '', '/v1/chat/completions', { authorization: `Bearer ${KEY}` }],
  ['anthropic', '', '/v1/messages', { 'x-api-key': KEY }],
  ['anthropic', '/v1', '/v1/messages', { 'x-api-key': KEY }],
])(
  'the chat goes by its route to a model of the type %s at …%s',
  async (provider_type, path, url, headers) => {
    const id = await addProvider({ provider_type, base_url: new URL(fake.url).origin + path })
    await route('insight_narration', id)
    fake.next(REPORT, { says: '三月只打了一次车。' })
    const { answer } = await say(person, '这个月怎么样')
    expect(answer).toMatchObject({
      content: '三月只打了一次车。',
      card_type: 'FINANCIAL_REPORT',
      tokens_prompt: 2000,
      points_deducted: 37,
    })
    expect(fake.requests).toMatchObject([{ url, headers }, { body: { model: 'large' } }])
    expect(JSON.stringify(fake.requests[1]!.body.messages.at(-1))).toContain('支出')

    const { body } = await send('GET', '/logs?keyword=LARGE&page_size=1')
    expect(body.items).toMatchObject([
      {
        created_at: '2027-03-17T12:00:00+08:00',
        username: person.phone,
        capability: 'insight_narration',
        model: 'large',
        provider_name: 'deep thought',
        total_tokens: 1100,
      },
    ])

    // Without its provider, the model takes over with which the server was started.
    await send('PATCH', `/providers/${id}`, { enabled: false })
    builtIn.next({ says: '你好呀' })
    expect((await say(person, '你好')).answer.content).toBe('你好呀')
  },
)

test('one switch stops all models, also amid an answer and after a restart, and the rules go on', async () => {
  builtIn.next({ stalls: true })
  const asked = say(person, '这个月怎么样')
  await vi.waitFor(() => expect(builtIn.requests).toHaveLength(1))
  expect((await operator.post(`${AI}/kill-switch`, { enabled: true, capability: null })).status).toBe(200)
  const paused = 'AI 已由管理员暂停'
  const { answer } = await asked
  expect(answer.content).toContain(`${paused}，以上由内置规则回答。`)
  expect(answer).not.toHaveProperty('points_deducted')

  await household.restart(undefined, { model })
  expect((await say(person, '你好')).answer.content).toContain(paused)
  const draft = { book_id: person.bookId, text: '打车 20', execution_mode: 'cloud' }
  expect(await person.post('/api/v1/ai/text-drafts', draft)).toMatchObject({
    status: 422,
    body: { detail: `${paused}，请改用规则解析` },
  })
  const settings = await person.get('/api/v1/ai/assistant-settings')
  expect(settings.body).toMatchObject({ has_model: true, is_paused: true })
  expect((await operator.get(`${AI}/stats`)).body.kill_switch).toBe(true)
  await operator.unlock(recovery_codes[0])
  const id = await addProvider()
  expect((await send('POST', `/providers/${id}/test`, {})).body).toMatchObject({ ok: false, code: 'STOPPED' })
  expect([builtIn.requests.length, fake.requests.length]).toEqual([1, 0])

  await operator.post(`${AI}/kill-switch`, { enabled: false })
  builtIn.next({ says: '你好呀' })
  expect((await say(person, '你好')).answer.content).toBe('你好呀')
})

const ANSWERS: [how: string, family: string, turns: Turn[]][] = [
  ['right', '', [{ says: '好' }]],
  ['right the second time', '', [{ answers: 503 }, { says: '好' }]],
  ['slow', 'TIMEOUT', [{ stalls: true }, { stalls: true }]],
  ['broken off', 'NETWORK', [{ breaksOff: '好' }, { breaksOff: '好' }]],
  ['nonsense', 'NONSENSE', [{ babbles: 'data: 5\n\n' }, { babbles: 'data: 5\n\n' }]],
  ['refused', 'HTTP_401', [{ answers: 401 }, { answers: 401 }]],
]

test.each(
  ['openai_compatible', 'anthropic'].flatMap((type) => ANSWERS.map((row) => [type, ...row] as const)),
)('an answer of the type %s is %s', async (provider_type, _, family, turns) => {
  const id = await addProvider({ provider_type })
  await route('insight_narration', id, { timeout_ms: 200, max_attempts: 2 })
  fake.next(...turns)
  const { answer } = await say(person, '你好')
  expect(answer.content.includes('内置规则')).toBe(family !== '')
  expect(fake.requests).toHaveLength(turns.length)
  const { items } = (await send('GET', `/logs?page_size=${turns.length}`)).body
  expect(items[0]).toMatchObject({ provider_id: id, error_family: family || null })

  // A test tells the same, and is nobody's.
  if (family === 'TIMEOUT') return
  fake.next(turns.at(-1)!)
  const tested = await send('POST', `/providers/${id}/test`, {})
  expect(tested).toMatchObject({ status: 200, body: { ok: !family } })
  expect(tested.body.code ?? '').toBe(family)
  expect((await send('GET', '/logs?capability=connectivity_test')).body.items[0]).toMatchObject({
    username: '',
    status: family ? 'FAILED' : 'SUCCESS',
  })
})

test('what somebody asked who has been deleted is not taken for a task of the server', async () => {
  const guest = await household.register()
  builtIn.next({ says: '你好呀' })
  await say(guest, '你好')
  const path = `/api/admin/users/${guest.user.id}?confirm_text=confirm&purge=true`
  expect((await household.call('DELETE', path, {}, operator.headers)).status).toBe(200)
  expect((await send('GET', '/logs')).body.items[0]).toMatchObject({ username: '已注销用户' })
})

test('keys lie sealed, and no answer holds one', async () => {
  const id = await addProvider()
  const replies = [
    await send('GET', '/providers'),
    await send('PATCH', `/providers/${id}`, { name: 'renamed' }),
    await send('POST', `/providers/${id}/rotate-secret`, { api_key: 'sk-another' }),
  ]
  expect(replies.at(-1)!.body).toMatchObject({ name: 'renamed', key_version: 2 })
  expect(JSON.stringify(replies)).not.toMatch(/sk-/)
  const files = ['ledger.db', 'ledger.db-wal'].map((name) => readFileSync(join(household.dataFolder, name)))
  expect(Buffer.concat(files).includes(KEY)).toBe(false)

  await route('insight_narration', id)
  fake.next({ says: '你好呀' })
  await say(person, '你好')
  expect(fake.requests[0]!.headers.authorization).toBe('Bearer sk-another')
  await send('DELETE', `/providers/${id}`)
  expect((await send('GET', '/routes')).body.items).toEqual([])
})

test('the rate says what a point is worth, and new prices leave old calls alone', async () => {
  const stats = async () => (await send('GET', '/stats')).body
  const before = await stats()
  expect(before).toMatchObject({ points_per_cny: 10_000, profit_margin_pct: 0 })
  expect(before.revenue_cny).toBeCloseTo(before.total_consumed_points / 10_000)
  await send('POST', '/rate-config', { points_per_cny: 5000, profit_margin_pct: 100 })
  const { rules } = (await send('GET', '/pricing-rules')).body
  expect(await send('POST', '/pricing-rules', { ...rules, peak_output: '' })).toMatchObject({ status: 422 })
  await send('POST', '/pricing-rules', { ...rules, peak_output: 16 })
  const after = await stats()
  expect(after).toMatchObject({ points_per_cny: 5000, cost_cny: before.cost_cny })
  expect(after.revenue_cny).toBeCloseTo(before.revenue_cny * 2)
  expect(after.profit_cny).toBeCloseTo(after.revenue_cny - after.cost_cny)

  // 1000 tokens in at 1.02 yuan a million, 100 out at 16 yuan.
  builtIn.next({ says: '你好呀' })
  expect((await say(person, '你好')).answer.points_deducted).toBe(27)
  expect((await stats()).recent_logs[0]).toMatchObject({ points_deducted: 27, cost_cny: 0.00262 })
})

test('everybody is answered and asked as operators have written it', async () => {
  const chip = { icon: '🍜', label: '{{current_month}}月 {{mood}}', prompt: '{{current_period}} 吃了什么' }
  const refused = [
    { system_prompt: '长'.repeat(2001) },
    { system_prompt: '', quick_chips: [{ ...chip, prompt: ' ' }] },
    { system_prompt: '', quick_chips: Array.from({ length: 13 }, () => chip) },
  ]
  for (const prompts of refused) expect((await send('POST', '/prompts', prompts)).status).toBe(422)
  await send('POST', '/prompts', { system_prompt: '像 {{mood}} 一样说 {{currency}}', quick_chips: [chip] })
  await send('POST', '/prompts', { system_prompt: ' 像 {{mood}} 一样说 {{currency}} ' })

  const { body } = await person.get(`/api/v1/ai/prompts?book_id=${person.bookId}`)
  expect(body.quick_chips).toEqual([{ icon: '🍜', label: '3月 {{mood}}', prompt: '2027-03 吃了什么' }])
  builtIn.next({ says: '你好呀' })
  await say(person, '你好')
  expect(builtIn.requests[0]!.body.messages[0].content).toMatch(/像 \{\{mood\}\} 一样说 CNY$/)
})
