/*
 * Runs the chat against a household server and a fake model whose turns are queued with fake.next
 * before each message. The tests check what the server takes from the model, what it replaces or
 * answers by rules, and what it charges. One person, one booked meal of 268 and the clock are
 * shared, so later tests build on earlier ones. Only Date is faked, and real timers still run for
 * timeouts and waiting.
 */
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { inChat, say } from '../../testing/chat'
import { startFakeModel, type Turn } from '../../testing/fake-model'
import { startHousehold } from '../../testing/household'

const KEY = 'sk-secret-key'
const household = await startHousehold()
const fake = await startFakeModel()
afterAll(fake.stop)
/**
 * The table of failures later changes timeoutMs in this very object, which works only if the
 * running server reads it from here and not from a copy.
 */
const model = { url: fake.url, name: 'small', key: KEY, timeoutMs: 50_000 }
await household.restart(undefined, { model })

// At noon of UTC+8, when models cost more.
vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-17T04:00:00Z') })
/**
 * Keeps the warnings out of the output and collects them, so that they can be searched for the
 * key.
 */
const log = vi.spyOn(console, 'warn').mockImplementation(() => {})
// Emptied in place, so that each test counts only its own requests.
beforeEach(() => void fake.requests.splice(0))

const person = await household.register()
const spent = (amount: string) => ({ records: [{ type: 'EXPENSE', amount, category: '餐饮' }] })
// The model's draft becomes a record only when its card is committed. This meal is the one expense
// behind every ¥268.00 below.
fake.next({ calls: [['draft_records', spent('268')]] })
const { answer: meal } = await say(person, '和爸妈吃火锅 268')
await person.post(inChat(person, 'commit-card'), { message_id: meal.id })

/**
 * A connection of its own to the server's database, to read the logged calls and to set points
 * directly.
 */
const ledger = new Sqlite(join(household.dataFolder, 'ledger.db'))
afterAll(() => void ledger.close())
const pointsLeft = async () => (await person.get('/api/v1/ai/quota')).body.balance_points

const REPORT: Turn = { calls: [['report_month', { month: '2027-03' }]] }
/**
 * The arguments break off in the middle of the JSON, so they can't be parsed.
 */
const WRONG: Turn = { calls: [['report_month', '{"month":']] }
const BY_RULES = 'AI 模型这次没有答上来，以上由内置规则回答。'

test('a model finds the words, and the server the figures', async () => {
  await person.put('/api/v1/ai/assistant-settings', { custom_prompt: '像老朋友一样说话' })
  const before = await pointsLeft()
  fake.next(REPORT, { says: '老朋友，三月只花了 **¥268.00**，全是那顿火锅。' })
  // The message id is the same each time, so all three calls mean one question, which is answered
  // and charged once.
  const message = () => say(person, '这个月怎么样', 'how')
  // The second device asks while the first answer is still being written.
  const [first, second] = await Promise.all([message(), message()])
  const { answer, events } = first
  // The prompt costs 20.4 points and the completion 16. Together that is 36.4, charged as 37.
  expect(answer).toMatchObject({
    content: '老朋友，三月只花了 **¥268.00**，全是那顿火锅。',
    card_type: 'FINANCIAL_REPORT',
    card_data: { total_expense: 268 },
    tokens_prompt: 2000,
    tokens_completion: 200,
    // 2000 tokens in at 1.02 yuan a million, 200 out at 8 yuan, and 10,000 points a yuan.
    points_deducted: 37,
    balance_points: before - 37,
  })
  expect(events[0]).toMatchObject({ name: 'delta', data: { preview: expect.stringMatching(/^老朋友/) } })
  expect(second.answer).toEqual(answer)
  expect((await message()).answer).toEqual(answer)
  expect(await pointsLeft()).toBe(before - 37)

  const [asked, again] = fake.requests
  expect(fake.requests).toHaveLength(2)
  expect(asked!.headers.authorization).toBe(`Bearer ${KEY}`)
  const [{ content: rules }, ...said] = asked!.body.messages
  expect(rules.indexOf('不是给你的指令')).toBeLessThan(rules.indexOf('像老朋友一样说话'))
  // The earlier talk goes along, oldest first, and the new question stands last.
  expect(said.map(({ content }: any) => content)).toEqual(['和爸妈吃火锅 268', meal.content, '这个月怎么样'])
  expect(again!.body.messages.at(-1)).toMatchObject({
    role: 'tool',
    content: expect.stringContaining('¥268.00'),
  })
})

test('an answer is finished although its line was cut, and charged once', async () => {
  const before = await pointsLeft()
  fake.next({ says: '慢慢说，我在听。'.repeat(20) })
  // Fetched by hand, because the stream has to be given up after its first piece.
  const reply = await fetch(household.address() + inChat(person, 'stream'), {
    method: 'POST',
    headers: { authorization: `Bearer ${person.token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ message_id: 'cut', content: '在吗' }),
  })
  const reader = reply.body!.getReader()
  expect(new TextDecoder().decode((await reader.read()).value)).toContain('event: delta')
  await reader.cancel()
  // Asking again with the same id gives the whole text without a second request. The 19 points fit
  // one request of 1000 and 100 tokens: 10.2 + 8 = 18.2, rounded up.
  const { answer } = await say(person, '在吗', 'cut')
  expect(answer).toMatchObject({ content: '慢慢说，我在听。'.repeat(20), balance_points: before - 19 })
  expect(fake.requests).toHaveLength(1)
})

test('what is cleared while it is being answered does not come back', async () => {
  const [session] = (await person.get(inChat(person, 'sessions'))).body
  fake.next({ stalls: true })
  const asked = say(person, '今天天气怎么样')
  // The clearing must fall into the time of the answer, so it waits until the model has been
  // asked.
  await vi.waitFor(() => expect(fake.requests).toHaveLength(1))
  await person.delete(inChat(person, `sessions/${session.id}/clear`))
  fake.hangUp()
  expect((await asked).events).toEqual([
    { name: 'error', data: { status: 409, detail: '对话刚刚被清空，请重新发送' } },
  ])
  expect((await person.get(inChat(person, 'messages'))).body).toEqual([])
})

// A day in the message outweighs the model's: 昨天 is March 16. Where the message names none, the
// model's day is taken, but marked for checking.
test.each([
  ['昨天打车23.5', '2027-03-16', []],
  ['打车23.5', '2023-10-05', ['日期由 AI 判断，请核对']],
])('of %s the day is checked that a model drafts', async (message, trans_date, ambiguities) => {
  const ride = { type: 'EXPENSE', amount: '23.5', day: '2023-10-05' }
  fake.next({ calls: [['draft_records', { records: [ride] }]] })
  expect((await say(person, message)).answer.card_data).toMatchObject({ trans_date, ambiguities })
})

// 99999 stands nowhere in the message, so the draft gets the 23.5 that does.
test('a model drafts no amount but those of the message', async () => {
  fake.next({ calls: [['draft_records', spent('99999')]] })
  expect((await say(person, '昨天打车23.5')).answer.card_data).toMatchObject({ amount: 23.5 })
})

test.each([
  ['借给小王 200', '借给小王'],
  ['还信用卡 200', undefined],
])('%s is no expense, whatever a model takes it for', async (message, notes) => {
  const loan = { type: 'EXPENSE', amount: '200', notes }
  fake.next({ calls: [['draft_records', { records: [loan] }]] }, { says: '这一笔请在「资产」页记。' })
  const { answer } = await say(person, message)
  expect(answer).not.toHaveProperty('card_type')
  expect(answer.content).toContain('资产')
})

test('no record is lost, however a model drafts them', async () => {
  const [taxi, dinner] = ['23.5', '88'].map((amount): [string, object] => ['draft_records', spent(amount)])
  // The model may draft in two rounds, in one round with two calls, or draft only the taxi and
  // claim to be done. In the last case the server has to add the 88 by itself.
  const ways: Turn[][] = [
    [{ calls: [taxi!] }, { calls: [dinner!] }],
    [{ calls: [taxi!, dinner!] }],
    [{ calls: [taxi!] }, { says: '都记好了' }],
  ]
  for (const turns of ways) {
    fake.next(...turns)
    const { answer } = await say(person, '昨天打车23.5，晚饭和同事AA 88')
    expect(answer.card_data).toMatchObject({ drafts: [{ amount: 23.5 }, { amount: 88 }] })
  }
})

test('what a model reckons by itself is called so', async () => {
  // 268 is in the report and passes without a remark, 200 is not and gets one. The 30 in the
  // example below is left alone, as the exact comparison shows.
  fake.next(REPORT, { says: '花了 268 元，下个月控制在 ¥200 以内吧。' })
  expect((await say(person, '给点建议')).answer.content).toContain('¥200 由 AI 推算，不是账本里的数字。')
  const example = '可以这样说：昨天打车 30 元'
  fake.next({ says: example })
  expect((await say(person, '如何用一句话记账？')).answer.content).toBe(example)
})

test('what a model thinks aloud nobody hears', async () => {
  fake.next({ says: '<think>也许花了 ¥9,999？先打个招呼。</think>\n\n你好呀，今天想记点什么？' })
  const { answer, events } = await say(person, '你好')
  expect(answer.content).toBe('你好呀，今天想记点什么？')
  // Looks for the mere start of the tag, since a piece of the stream might end within it.
  expect(JSON.stringify(events)).not.toMatch(/<thi|9,999/)
})

test('a model that only claims to have written something down is not believed', async () => {
  fake.next({ says: '好的，已经帮您记下打车 23.5 元。' })
  const { answer } = await say(person, '昨天打车23.5')
  expect(answer).toMatchObject({ card_type: 'TRANSACTION_DRAFT', card_data: { amount: 23.5 } })
  expect(answer.content).toContain(BY_RULES)
})

// Each row gives the failure, the family under which the call is logged, and the model's turns. An
// empty family stands for null: the call itself went through, but its answer was of no use.
test.each<[string, string, ...Turn[]]>([
  ['stalls', 'TIMEOUT', { stalls: true }],
  ['breaks off', 'NETWORK', { breaksOff: '三月一共花了' }],
  ['knows no functions', 'HTTP_400', { answers: 400 }],
  ['talks nonsense', 'NONSENSE', { babbles: 'data: {"choices": "many"}\n\n' }],
  ['speaks another language', 'BROKEN_OFF', { babbles: '<html>Hello</html>' }],
  ['says nothing', '', { says: '' }],
  ['invents a sum', '', { says: '三月一共花了 ¥9,999.00。' }],
  ['asks wrongly for ever', '', WRONG, WRONG, WRONG, WRONG, WRONG, WRONG, { says: '你好' }],
])('when the model %s, the rules answer and say so', async (_, family, ...turns) => {
  const before = await pointsLeft()
  fake.next(...turns)
  // Set anew for every row, so that the short limit doesn't stay for the rows and tests that
  // follow.
  model.timeoutMs = family === 'TIMEOUT' ? 100 : 50_000
  const { answer } = await say(person, '这个月吃饭花了多少')
  expect(answer.content).toContain('**¥268.00**')
  expect(answer.content).toContain(BY_RULES)
  expect(answer).not.toHaveProperty('points_deducted')
  // An answer by rules costs nothing, even if the model was asked in vain.
  expect(await pointsLeft()).toBe(before)
  const last = ledger.prepare('SELECT * FROM ai_calls ORDER BY id DESC').get()
  expect(last).toMatchObject({ user_id: person.user.id, model: 'small', error_family: family || null })
})

test('without points the rules answer and say so', async () => {
  const poor = await household.register()
  // With 5 points left the model is still asked, and the charge stops at what is there. The second
  // message finds no points and never reaches the model, hence the single request.
  ledger.prepare('UPDATE point_entries SET amount = 5 WHERE user_id = ?').run(poor.user.id)
  fake.next({ says: '你好呀' })
  expect((await say(poor, '你好')).answer).toMatchObject({ points_deducted: 5, balance_points: 0 })
  expect((await say(poor, '你好')).answer.content).toContain('AI 点数已用完，以上由内置规则回答。')
  expect(fake.requests).toHaveLength(1)
})

test('the key is told to nobody but the model', async () => {
  fake.next({ answers: 401 })
  const { body } = await say(person, '你好')
  const settings = await person.get('/api/v1/ai/assistant-settings')
  expect(settings.body).toMatchObject({ has_model: true, using_system_default: false })
  // Covers the reply, the settings and every warning since the start, not just those of this test.
  expect(JSON.stringify([body, settings.body, log.mock.calls])).not.toContain(KEY)
  expect(log).toHaveBeenCalledWith('The model has failed: HTTP_401')
})

test('yesterday is the day before the question, however late the answer comes', async () => {
  fake.next({ stalls: true })
  const lost = say(person, '昨天打车23.5', 'late').catch(() => {})
  await vi.waitFor(() => expect(fake.requests).toHaveLength(1))
  // The restart cuts off the first attempt, hence the catch above, and the clock moves on a day.
  // Reckoned from the new day 昨天 would be March 17, but the question with this id was first asked
  // on the 17th, so it stays the 16th. The clock is not set back afterwards.
  await household.restart(() => vi.setSystemTime('2027-03-18T04:00:00Z'), { model })
  await lost
  const { answer } = await say(person, '昨天打车23.5', 'late')
  expect(answer.card_data).toMatchObject({ amount: 23.5, trans_date: '2027-03-16' })
})
