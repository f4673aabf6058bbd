import { afterAll, expect, test, vi } from 'vitest'
import type { AiTextDraft } from '@/protocol/ai-drafts'
import { openDatabase } from '../../database/database'
import { inChat, say } from '../../testing/chat'
import { startFakeModel } from '../../testing/fake-model'
import { startHousehold, type Person } from '../../testing/household'

const household = await startHousehold()
const fake = await startFakeModel()
afterAll(fake.stop)

const DAY = '昨天打车23.5，晚饭和同事AA 88'
const DRAFTS = '/api/v1/ai/text-drafts'

const ask = (person: Person, text = DAY, more: object = {}, key?: string) =>
  person.post(DRAFTS, { book_id: person.bookId, text, ...more }, key ? { 'idempotency-key': key } : {})

const listRecords = async (person: Person) =>
  (await person.get(`/api/transactions/search?book_id=${person.bookId}`)).body.data

/** Waits for a job as the page does. */
async function follow(person: Person, jobId: string) {
  for (;;) {
    const { body } = await person.get(`/api/v1/ai/jobs/${jobId}`)
    if (!['QUEUED', 'RUNNING'].includes(body.state)) return body
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
}

test('a sentence is a draft until it is booked, once and with what was changed', async () => {
  const person = await household.register()
  const { body: draft } = await ask(person, DAY, {}, 'key')
  expect(draft).toMatchObject({
    version: 1,
    state: 'SUCCEEDED',
    result: { source: 'RULE_FALLBACK', items: [{ amount: '23.50' }, { amount: '88.00' }] },
  })
  expect((await ask(person, DAY, {}, 'key')).body).toEqual(draft)
  expect((await listRecords(person)).total_count).toBe(0)

  const [ride, dinner] = draft.result.items
  const items = [
    { candidate_id: ride.candidate_id, included: false },
    { ...pick(dinner), amount: '80', type: 'INCOME' },
  ]
  const path = `${DRAFTS}/${draft.draft_group_id}`
  const save = () => person.patch(path, { version: 1, items })
  const commit = (version: number) =>
    person.post(`${path}/commit`, { version, items }, { 'idempotency-key': String(Math.random()) })

  const saved = await save()
  expect(saved.body).toMatchObject({
    version: 2,
    result: { items: [{ included: false }, { amount: '80.00' }] },
  })
  // The answer to the first time was lost.
  expect((await save()).body).toEqual(saved.body)
  expect((await person.patch(path, { version: 1, items: [{ ...items[1], amount: '81' }] })).status).toBe(409)
  expect((await commit(1)).status).toBe(409)
  const committed = await commit(2)
  expect(committed.body.transaction_ids).toHaveLength(1)

  // The answer got lost, and the page does everything again.
  expect((await save()).status).toBe(200)
  expect((await commit(2)).body).toEqual(committed.body)
  const { total_count, days } = await listRecords(person)
  expect(total_count).toBe(1)
  // What has become an income does not keep the category of an expense.
  const [record] = days[0].items
  expect(record).toMatchObject({ type: 'INCOME', amount_minor: 8000 })
  const { body: categories } = await person.get(`/api/categories?book_id=${person.bookId}`)
  expect(categories.find(({ id }: { id: string }) => id === record.category_id)?.type).toBe('INCOME')
})

test('what the chat has drafted is looked through as it was understood, and booked once', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-17T12:00:00+08:00') })
  const person = await household.register()
  const { answer } = await say(person, DAY)
  vi.setSystemTime(new Date('2027-03-18T12:00:00+08:00'))
  const request = () => ask(person, DAY, { answer_id: answer.id })
  const [first, second] = [await request(), await request()]
  expect(first.body.result.items).toMatchObject([
    { amount: '23.50', occurred_at_local: '2027-03-16' },
    { amount: '88.00', occurred_at_local: expect.stringMatching(/^2027-03-16/) },
  ])

  const commit = ({ body }: typeof first) => {
    const [ride, dinner] = body.result.items
    const items = [
      { candidate_id: ride.candidate_id, included: false },
      { ...pick(dinner), amount: '80' },
    ]
    return person.post(`${DRAFTS}/${body.draft_group_id}/commit`, { version: 1, items })
  }
  expect((await commit(first)).status).toBe(200)
  expect((await commit(first)).status).toBe(200)
  const refused = { status: 409, body: { detail: '这几笔已经记入账本了' } }
  expect(await commit(second)).toMatchObject(refused)
  expect(await request()).toMatchObject(refused)
  expect((await listRecords(person)).total_count).toBe(1)
  // The card shows what stands in the book.
  expect((await person.get(inChat(person, 'messages'))).body[1]).toMatchObject({
    card_status: 'COMMITTED',
    card_data: { drafts: [{ amount: 80 }] },
  })
  vi.useRealTimers()
})

test('nobody else sees a draft, and what can not be booked books nothing', async () => {
  const [person, stranger] = [await household.register(), await household.register()]
  const { body: draft } = await ask(person)
  const path = `${DRAFTS}/${draft.draft_group_id}`
  expect((await stranger.get(path)).status).toBe(404)
  expect((await stranger.post(`${path}/commit`, { version: 1, items: [] })).status).toBe(404)

  const items = draft.result.items.map(({ candidate_id }: { candidate_id: string }, index: number) => ({
    candidate_id,
    occurred_at_local: index ? '2027-02-30' : '2027-02-28',
  }))
  expect(await person.post(`${path}/commit`, { version: 1, items })).toMatchObject({
    status: 422,
    body: { detail: '请选择真实的日历日期' },
  })
  const none = items.map(({ candidate_id }: { candidate_id: string }) => ({ candidate_id, included: false }))
  expect((await person.post(`${path}/commit`, { version: 1, items: none })).status).toBe(422)
  expect((await listRecords(person)).total_count).toBe(0)
  expect((await ask(person, '今天天气不错')).status).toBe(422)
  expect(await ask(person, DAY, { execution_mode: 'cloud' })).toMatchObject({
    status: 422,
    body: { detail: '这台服务器没有接入 AI 模型，请改用规则解析' },
  })
})

test('a model reads while the person waits, and a restart of the server only takes time', async () => {
  await household.restart(undefined, { model: { url: fake.url, name: 'small', timeoutMs: 5_000 } })
  const person = await household.register()
  const ride = { type: 'EXPENSE', amount: '23.5', category: '交通' }
  const read = {
    calls: [['draft_records', { records: [ride, { ...ride, amount: '88', category: '餐饮' }] }]],
  } as const

  fake.next({ stalls: true })
  const { body: waiting } = await ask(person)
  expect(waiting).toMatchObject({ state: 'RUNNING', job_id: expect.any(String) })
  await vi.waitFor(() => expect(fake.requests).toHaveLength(1))
  fake.next(read as never)
  await household.restart(undefined, { model: { url: fake.url, name: 'small', timeoutMs: 5_000 } })
  expect(await follow(person, waiting.job_id)).toMatchObject({ state: 'SUCCEEDED' })
  const { body: draft }: { body: AiTextDraft } = await person.get(`${DRAFTS}/${waiting.draft_group_id}`)
  expect(draft.result).toMatchObject({
    source: 'CLOUD_AI',
    items: [{ amount: '23.50' }, { amount: '88.00' }],
  })

  fake.next({ answers: 500 })
  const { body: helped } = await ask(person)
  await follow(person, helped.job_id)
  expect((await person.get(`${DRAFTS}/${helped.draft_group_id}`)).body.result.source).toBe('RULE_FALLBACK')

  fake.next({ answers: 500 })
  const { body: failing } = await ask(person, DAY, { execution_mode: 'cloud' })
  expect(await follow(person, failing.job_id)).toMatchObject({
    state: 'FAILED',
    error_code: 'AI 模型这次没有解析成功，请重试，或改用规则解析',
  })
  fake.next(read as never)
  const { body: again } = await person.post(`/api/v1/ai/jobs/${failing.job_id}/retry`)
  expect(await follow(person, again.job_id)).toMatchObject({ state: 'SUCCEEDED' })
  expect((await follow(person, failing.job_id)).state).toBe('SUPERSEDED')

  // A stop in the middle keeps a draft with its job, or neither of them.
  const database = openDatabase(household.dataFolder)
  database.run(`CREATE TRIGGER stop BEFORE INSERT ON ai_jobs BEGIN SELECT raise(ABORT, 'stopped'); END`)
  expect((await ask(person, DAY, {}, 'stopped')).status).toBe(500)
  database.run('DROP TRIGGER stop')
  database.close()
  fake.next(read as never)
  const { body: anew } = await ask(person, DAY, {}, 'stopped')
  expect(await follow(person, anew.job_id)).toMatchObject({ state: 'SUCCEEDED' })

  fake.next({ stalls: true })
  const { body: cancelled } = await ask(person)
  expect((await person.post(`/api/v1/ai/jobs/${cancelled.job_id}/cancel`)).body.state).toBe('CANCELLED')
})

const pick = ({ candidate_id, notes }: { candidate_id: string; notes: string }) => ({ candidate_id, notes })
