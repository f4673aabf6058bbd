import { expect, test, vi } from 'vitest'
import { addProvider } from '../assistant/model/providers'
import { openJournal } from '../journal/journal'
import { openLogin } from '../people/logins'
import { addUser } from '../people/users'
import { addressOf, openFamily } from '../testing/family'
import { issueToken } from '../programs/access-tokens'
import { saveGateway } from '../sms/gateway'
import { SMS_BY_MOCK, WHAT_OPERATORS_ASK } from '../testing/what-operators-ask'
import { givePass, renewLink } from './passes'

// The real check takes long, on purpose.
vi.mock(import('../people/passwords'), async (original) => ({
  ...(await original()),
  isPassword: async (typed, kept) => typed === kept,
}))

vi.spyOn(process.stdout, 'write').mockReturnValue(true)

// A month after the family's last record.
vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-06-15') })

const PHONE = '13800001234'
const GUARDED = /76543\.?21|note of ours|13800001234/
/** What lies in the vault, in conversations and in settings is nobody else's, whatever is unlocked. */
const PRIVATE = /secret of ours|receipt of ours|noodles"/

const { app, database } = await openFamily()
database.run('UPDATE users SET phone = ? WHERE id = ?', PHONE, 'ours')
openJournal(database, { id: 'ours', user_id: 'ours' }).write('transaction', 'CREATE', {
  id: 'noted',
  book_id: 'ours',
  type: 'EXPENSE',
  amount: '76543.21',
  amount_minor: 7654321,
  currency: 'CNY',
  account_id: 'ours',
  category_id: 'ours',
  notes: 'note of ours',
  tags: ['note of ours'],
  trans_date: '2026-06-14',
  created_at: '2026-06-14',
  version: 1,
})

const provider = addProvider(database, {
  name: 'small',
  provider_type: 'ollama',
  base_url: 'http://127.0.0.1:9',
  model: '',
  api_key: 'secret of ours',
  capabilities: [],
  enabled: true,
})
database.run(`UPDATE ai_providers SET id = 'ours' WHERE id = ?`, provider.id)
database.run(
  `INSERT INTO ai_calls (user_id, capability, model, input_tokens, output_tokens, cost_cny, latency_ms, status, created_at)
   VALUES ('ours', 'insight_narration', 'small', 1, 1, 0, 5, 'SUCCESS', '2026-06-14')`,
)

// What operators tell people is no secret to them.
database.run(`UPDATE notices SET title = 'news', target_user_phone = ? WHERE id = 'ours'`, PHONE)
database.run(`UPDATE notices SET title = 'news' WHERE target_type = 'USER'`)
database.run(`UPDATE owned_skins SET reason = 'bought'`)
database.run(`UPDATE notices SET id = 'waiting', status = 'PENDING', scheduled_at = '2030' WHERE id = 'aunt'`)

database.run(`UPDATE quote_jobs SET job_key = 'ours', is_preset = 0 WHERE job_key = 'fund_nav'`)
issueToken(database, 'ours', 'phone')
database.run(`UPDATE access_tokens SET id = 'ours'`)
saveGateway(database, { ...SMS_BY_MOCK, access_key_secret: 'secret of ours' })

const operator = addUser(database, { phone: 'lin', password: 'noodles', role: 'admin' })
const [cookie] = givePass(database, renewLink(database, operator.id))!.split(';')
const login = (id: string) => ({ authorization: `Bearer ${openLogin(database, id)}` })

type Headers = Record<string, string | undefined>

const ASKERS: Record<string, Headers> = {
  'a stranger': { cookie },
  'a family member': { cookie, ...login('ours') },
  'an operator without the pass': login(operator.id),
  'a locked operator': { cookie, ...login(operator.id) },
  'an unlocked operator': { cookie, ...login(operator.id) },
}

/** Tells what a request leads to, and undoes it. */
async function ask(headers: Headers, request: string, body?: object) {
  const [method, url] = addressOf(request)
  database.run('BEGIN')
  const reply = await app.inject({ method, url, headers, payload: body })
  database.run('ROLLBACK')
  return { status: reply.statusCode, text: reply.body }
}

async function unlock(headers: Headers): Promise<Headers> {
  const { text } = await ask(headers, 'POST /api/admin/auth/unlock-privacy', { code: 'noodles' })
  return { ...headers, 'x-admin-privilege-token': JSON.parse(text).data.token }
}

test.each(WHAT_OPERATORS_ASK)('%s takes %s', async (request, need, body, usual = 200) => {
  const statuses: Record<string, number> = {}
  for (const [person, headers] of Object.entries(ASKERS)) {
    const isUnlocked = person === 'an unlocked operator'
    const { status, text } = await ask(isUnlocked ? await unlock(headers) : headers, request, body)
    statuses[person] = status
    expect(text, `Shown to ${person}`).not.toMatch(PRIVATE)
    if (!isUnlocked) expect(text, `Shown to ${person}`).not.toMatch(GUARDED)
  }
  expect(statuses).toEqual({
    'a stranger': 401,
    'a family member': 403,
    'an operator without the pass': 403,
    'a locked operator': need === 'unlocked' ? 423 : usual,
    'an unlocked operator': usual,
  })
})
