import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { formatLocalDate } from '@/ledger/calendar'
import { addDays, mondayOf } from '@/ledger/dates'
import { openDatabase } from '../../database/database'
import { inChat, say } from '../../testing/chat'
import { startHousehold } from '../../testing/household'
import { invite, join as joinBook } from '../../testing/join-book'
import { REPLACED } from './conversation'
import { forgetOldMessages } from './forget'

const household = await startHousehold()

test('a sentence becomes a record with one tap, and only one', async () => {
  const person = await household.register()
  const { headers, events, answer } = await say(person, '昨天打车23.5', 'm1')
  expect([headers.get('content-type'), headers.get('content-encoding')]).toEqual(['text/event-stream', null])
  expect(answer).toMatchObject({ card_type: 'TRANSACTION_DRAFT', card_data: { amount: 23.5 } })
  // Its line was cut, and the same message comes again.
  expect((await say(person, '昨天打车23.5', 'm1')).events).toEqual(events)

  const commit = () => person.post(inChat(person, 'commit-card'), { message_id: answer.id })
  const [first, again] = await Promise.all([commit(), commit()])
  expect(again).toMatchObject({ status: 200, body: first!.body })
  const found = await person.get(`/api/transactions/search?book_id=${person.bookId}`)
  expect(JSON.stringify(found.body).match(/AI_CHAT/g)).toHaveLength(1)

  const device = await household.signIn(person.phone, 'correct horse')
  const [session] = (await device.get(inChat(device, 'sessions'))).body
  expect(session).toEqual({ id: answer.session_id, book_id: person.bookId })
  expect((await device.get(`${inChat(device, 'messages')}&session_id=${session.id}`)).body).toMatchObject([
    { id: 'm1', role: 'user', content: '昨天打车23.5' },
    { id: answer.id, card_status: 'COMMITTED', committed_transaction_id: first!.body.transaction_id },
  ])
})

test('a correction takes the place of the drafts that it puts right', async () => {
  const person = await household.register()
  const { answer: first } = await say(person, '午饭35，晚饭40')
  const { answer: second } = await say(person, '不对，晚饭是48')
  expect(second).toMatchObject({
    replaces: first.id,
    card_data: {
      drafts: [
        { notes: '午饭', amount: 35 },
        { notes: '晚饭', amount: 48 },
      ],
    },
  })
  const review = (answer_id: string) =>
    person.post('/api/v1/ai/text-drafts', { book_id: person.bookId, text: '午饭35，晚饭40', answer_id })
  expect(await review(first.id)).toMatchObject({ status: 409, body: { detail: REPLACED } })

  const commit = ({ id }: typeof first) => person.post(inChat(person, 'commit-card'), { message_id: id })
  const { answer: ride } = await say(person, '打车20')
  const { answer: corrected } = await say(person, '是昨天的，30，不是20')
  expect(corrected).toMatchObject({ replaces: ride.id, card_data: { notes: '打车', amount: 30 } })
  expect(await commit(ride)).toMatchObject({ status: 409, body: { detail: REPLACED } })
  expect((await commit(corrected)).status).toBe(200)
  // What is booked is changed where it stands.
  const { answer: late } = await say(person, '不对，打车是32')
  expect(late.content).toContain('已经入账的记录我不能修改')
  expect(late).not.toHaveProperty('card_type')
})

test.each([
  ['打车20', '是昨天打的', { trans_date: addDays(formatLocalDate(), -1) }],
  ['打车20', '用支付宝付的', { account_name: '支付宝' }],
  ['奶茶16', '不对，两杯，32', { amount: 32, notes: '奶茶', category_name: '餐饮' }],
  ['晚饭88', '分类不对，应该是社交', { category_name: '社交', notes: '晚饭' }],
  // The day that was in doubt.
  ['上周打车20', '周三', { trans_date: addDays(mondayOf(formatLocalDate()), -5), ambiguities: [] }],
  ['打车20', '昨天', undefined],
  // What it was for was in doubt, too.
  ['120', '打车', { amount: 120, notes: '打车', category_name: '交通', ambiguities: [] }],
  ['收到500', '舅舅的红包', { amount: 500, type: 'INCOME', category_name: '红包' }],
  ['120', '这个月餐饮', undefined],
  ['午饭35', '打车', undefined],
])('after %s, %s says what was meant', async (record, correction, draft) => {
  const person = await household.register()
  await say(person, record)
  const { answer } = await say(person, correction)
  if (draft) expect(answer.card_data).toMatchObject(draft)
  else expect(answer).not.toHaveProperty('replaces')
})

test('whoever may only look at a book is offered nothing to book', async () => {
  const [owner, guest] = [await household.register(), await household.register()]
  await joinBook(guest, await invite(owner, { default_role: 'viewer' }))
  for (const words of ['昨天打车23.5', '昨天打车23.5，晚饭88']) {
    const { answer } = await say({ ...guest, bookId: owner.bookId }, words)
    expect(answer.content).toContain('只能查看，不能记账')
    expect(answer).not.toHaveProperty('card_type')
  }
})

test('everybody has a conversation of their own in each book', async () => {
  const [person, other] = [await household.register(), await household.register()]
  await joinBook(other, await invite(person))
  const { answer } = await say(person, '昨天打车23.5')
  const trip = (await person.post('/api/books', { name: '旅行', currency: 'JPY' })).body.id

  const inTheirBook = { ...other, bookId: person.bookId }
  expect((await other.get(inChat(inTheirBook, 'sessions'))).body).toEqual([])
  expect((await other.get(inChat(inTheirBook, 'messages'))).body).toEqual([])
  for (const stranger of [inTheirBook, { ...person, bookId: trip }]) {
    const named = `&session_id=${answer.session_id}`
    expect((await stranger.get(inChat(stranger, 'messages') + named)).status).toBe(404)
    const message = { session_id: answer.session_id, message_id: 'm', content: '你好' }
    expect((await stranger.post(inChat(stranger, 'stream'), message)).status).toBe(404)
    expect((await stranger.delete(inChat(stranger, `sessions/${answer.session_id}/clear`))).status).toBe(404)
    const commit = await stranger.post(inChat(stranger, 'commit-card'), { message_id: answer.id })
    expect(commit.status).toBe(404)
  }
  expect((await person.get(inChat(person, 'messages'))).body).toHaveLength(2)
})

test('what was cleared, or is older than 30 days, is nowhere on the disk', async () => {
  const person = await household.register()
  const find = (words: string) =>
    readdirSync(household.dataFolder).filter((name) =>
      readFileSync(join(household.dataFolder, name)).includes(words),
    )
  const secret = `生日礼物${'保密'.repeat(900)}`
  const { answer } = await say(person, secret)
  // What the chat hands over to be looked through is its own words, too.
  await say(person, '求婚戒指 9000，打车 20')
  const { status } = await person.post('/api/v1/ai/text-drafts', {
    book_id: person.bookId,
    text: '求婚戒指 9000，打车 20',
  })
  expect(status).toBe(200)
  expect(find('生日礼物')).not.toEqual([])
  expect((await person.delete(inChat(person, `sessions/${answer.session_id}/clear`))).status).toBe(200)
  expect([...find('生日礼物'), ...find('求婚戒指')]).toEqual([])
  expect((await person.get(inChat(person, 'messages'))).body).toEqual([])

  expect((await say(person, '求婚戒指')).answer.session_id).toBe(answer.session_id)
  await household.restart(() => {
    const database = openDatabase(household.dataFolder)
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 29.9 * 86_400_000 })
    forgetOldMessages(database)
    expect(find('求婚戒指')).not.toEqual([])
    vi.setSystemTime(Date.now() + 0.2 * 86_400_000)
    forgetOldMessages(database)
    expect(find('求婚戒指')).toEqual([])
    vi.useRealTimers()
    database.close()
  })
})
