import fastify from 'fastify'
import { afterAll, expect, test } from 'vitest'
import { takeTurns } from './turns'

const app = fastify({ forceCloseConnections: true })
app.addHook('onRequest', async (request) => {
  request.user = { id: request.headers.authorization } as typeof request.user
})
takeTurns(app)

let gone = 0
app.addHook('onRequestAbort', async (_request) => void (gone += 1))

/** The questions that are being answered, each with what ends its answer. */
const begun = new Map<string, () => void>()
app.get<{ Params: { question: string } }>(
  '/:question',
  ({ params: { question } }) =>
    new Promise((resolve) => begun.set(question, () => resolve({ question, size: 'x'.repeat(2 ** 24) }))),
)
const address = await app.listen({ port: 0 })
afterAll(() => app.close())

const ask = (authorization: string, question: string, signal?: AbortSignal) =>
  fetch(`${address}/${question}`, { headers: { authorization }, signal })
const isBegun = (question: string) => expect.poll(() => begun.has(question)).toBe(true)

test('one person’s answers leave one after the other, others don’t wait for them, and who has gone is passed over', async () => {
  const first = ask('lin', 'first')
  await isBegun('first')
  const impatient = new AbortController()
  const left = ask('lin', 'left', impatient.signal).catch(() => 'gone')
  const second = ask('lin', 'second')
  const others = ask('eve', 'others')
  await isBegun('others')
  begun.get('others')!()
  expect((await others).status).toBe(200)
  expect([...begun.keys()]).toEqual(['first', 'others'])

  impatient.abort()
  expect(await left).toBe('gone')
  await expect.poll(() => gone).toBe(1)
  begun.get('first')!()
  // Its head is there, and most of it is still on its way.
  const unread = await first
  expect(begun.has('second')).toBe(false)
  await unread.text()
  await isBegun('second')
  begun.get('second')!()
  expect((await second).status).toBe(200)
  expect(begun.has('left')).toBe(false)
})
