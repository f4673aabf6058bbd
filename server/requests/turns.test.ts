import { once } from 'node:events'
import * as http from 'node:http'
import fastify from 'fastify'
import { afterAll, expect, test } from 'vitest'
import { takeTurns } from './turns'

const app = fastify({ forceCloseConnections: true })
app.addHook('onRequest', async (request) => {
  request.user = { id: request.headers.authorization } as typeof request.user
})
takeTurns(app)
app.addHook('preParsing', async ({ url, raw }) => {
  if (url === '/half') setTimeout(() => raw.destroy(), 10)
})

/** What has been read of all that was sent. */
const read: unknown[] = []
app.addContentTypeParser('text/plain', { parseAs: 'string' }, async (_: unknown, sent: unknown) => {
  read.push(sent)
})

let gone = 0
app.addHook('onRequestAbort', async (_request) => void (gone += 1))

/** The questions that are being answered, each with what ends its answer. */
const begun = new Map<string, () => void>()
app.post<{ Params: { question: string } }>(
  '/:question',
  ({ params: { question } }) =>
    new Promise((resolve) =>
      begun.set(question, () => resolve(question === 'long' ? 'x'.repeat(2 ** 24) : 'short')),
    ),
)
const address = await app.listen({ port: 0 })
afterAll(() => app.close())

const ask = (authorization: string, question: string, signal?: AbortSignal) =>
  fetch(`${address}/${question}`, { method: 'POST', headers: { authorization }, body: question, signal })
const isBegun = (question: string) => expect.poll(() => begun.has(question)).toBe(true)
const FEW = ['1', '2', '3', '4', '5', 'long']

test('a few answers to one person leave at a time, others don’t wait for them, and who has gone is passed over', async () => {
  const answers = FEW.map((question) => ask('lin', question))
  for (const question of FEW) await isBegun(question)
  const impatient = new AbortController()
  const left = ask('lin', 'left', impatient.signal).catch(() => 'gone')
  const next = ask('lin', 'next')
  const others = ask('eve', 'others')
  await isBegun('others')
  begun.get('others')!()
  expect((await others).status).toBe(200)
  expect([...begun.keys()]).toEqual([...FEW, 'others'])
  // Large ones would fill the memory until it is their turn.
  expect(read).toEqual([...FEW, 'others'])

  impatient.abort()
  expect(await left).toBe('gone')
  await expect.poll(() => gone).toBe(1)
  begun.get('long')!()
  // Its head is there, and most of it is still on its way.
  const unread = await answers[5]!
  expect(begun.has('next')).toBe(false)
  await unread.text()
  await isBegun('next')
  for (const question of [...FEW, 'next']) begun.get(question)!()
  expect((await next).status).toBe(200)
  expect(begun.has('left')).toBe(false)
})

test('whoever stops in the middle of what they send keeps no turn once the server has given them up', async () => {
  const options = {
    method: 'POST',
    headers: { authorization: 'ann', 'content-type': 'text/plain', 'content-length': 9 },
  }
  for (const _ of FEW) {
    const half = http.request(`${address}/half`, options)
    half.write('half')
    await once(half, 'error')
  }
  const next = ask('ann', 'after')
  await isBegun('after')
  begun.get('after')!()
  expect((await next).status).toBe(200)
})
