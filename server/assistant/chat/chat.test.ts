import { expect, test } from 'vitest'
import { startHousehold, type Person } from '../../testing/household'

const household = await startHousehold()

const inBook = (path: string, person: Person) => `/api/v1/ai/chat/${path}?book_id=${person.bookId}`

async function say(
  person: Person,
  content: string,
  message_id: string = crypto.randomUUID(),
  session_id = '',
) {
  const reply = await person.post(inBook('stream', person), { session_id, message_id, content })
  return { ...reply, events: readEvents(reply.body) }
}

function readEvents(text: unknown) {
  if (typeof text !== 'string') return []
  return text
    .split('\n\n')
    .filter(Boolean)
    .map((block) => {
      const [, name, data] = /^event: (\w+)\ndata: (.*)$/.exec(block)!
      return { name, data: JSON.parse(data!) }
    })
}

test('a sentence becomes a record with one tap, and only one', async () => {
  const person = await household.register()
  const { status, headers, events } = await say(person, '昨天打车23.5', 'm1')
  expect([status, headers.get('content-type'), headers.get('content-encoding')]).toEqual([
    200,
    'text/event-stream',
    null,
  ])
  const [{ data }] = events as [any]
  expect(data).toMatchObject({
    role: 'assistant',
    card_type: 'TRANSACTION_DRAFT',
    card_data: { amount: 23.5 },
  })
  // Its line was cut: the same message again has the same answer.
  expect((await say(person, '昨天打车23.5', 'm1', data.session_id)).events).toEqual(events)

  const commit = () => person.post(inBook('commit-card', person), { message_id: data.id })
  const [first, again] = await Promise.all([commit(), commit()])
  expect(again).toMatchObject({ status: 200, body: first!.body })
  const found = await person.get(`/api/transactions/search?book_id=${person.bookId}`)
  expect(JSON.stringify(found.body).match(/AI_CHAT/g)).toHaveLength(1)

  const history = await person.get(inBook('messages', person))
  expect(history.body).toMatchObject([
    { id: 'm1', role: 'user', content: '昨天打车23.5' },
    { id: data.id, card_status: 'COMMITTED', committed_transaction_id: first!.body.transaction_id },
  ])
})
