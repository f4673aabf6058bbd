import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { request } from 'node:http'
import { expect, test } from 'vitest'
import { startHousehold, type Person } from '../testing/household'

const household = await startHousehold()
const lin = await household.register()

const png = (text: string) => Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), Buffer.from(text)])

async function upload(person: Person, bookId: string, ...contents: Buffer[]) {
  const form = new FormData()
  form.append('book_id', bookId)
  for (const content of contents) form.append('files', new Blob([new Uint8Array(content)]), '小票.png')
  const headers = { authorization: `Bearer ${person.token}` }
  const reply = await fetch(`${household.address()}/api/v1/attachments`, {
    method: 'POST',
    headers,
    body: form,
  })
  return { status: reply.status, body: await reply.json() }
}

test('a receipt is stored once for a book and shown to its members only', async () => {
  const receipt = png('noodles 12.50 '.repeat(30_000))
  const sha256 = createHash('sha256').update(receipt).digest('hex')
  const { body } = await upload(lin, lin.bookId, receipt)
  expect(body.items).toEqual([
    { attachment_id: expect.any(String), book_id: lin.bookId, sha256, status: 'READY' },
  ])
  expect((await upload(lin, lin.bookId, receipt)).body).toEqual(body)

  const paths = [
    `/api/v1/attachments/by-hash/${sha256}/content?book_id=${lin.bookId}`,
    `/api/v1/attachments/${body.items[0].attachment_id}/content`,
  ]
  const stranger = await household.register()
  for (const path of paths) {
    const shown = await lin.get(path)
    expect([shown.headers.get('content-type'), shown.body]).toEqual(['image/png', receipt.toString()])
    expect((await stranger.get(path)).status).toBe(403)
  }
  expect((await upload(stranger, lin.bookId, receipt)).status).toBe(403)
  expect((await stranger.get(paths[0]!.replace(lin.bookId, stranger.bookId))).status).toBe(404)
})

test('only pictures of a sensible size are taken, and all of an upload or none', async () => {
  const page = Buffer.from('<script>alert(1)</script>')
  expect((await upload(lin, lin.bookId, png('x'), page)).status).toBe(422)
  expect((await upload(lin, lin.bookId, Buffer.alloc(0))).status).toBe(422)
  expect((await upload(lin, lin.bookId, png('x'.repeat(10 * 2 ** 20 - 8)))).status).toBe(200)
  expect((await upload(lin, lin.bookId, png('x'.repeat(10 * 2 ** 20 - 7)))).status).toBe(413)
  const digest = createHash('sha256').update(png('x')).digest('hex')
  const path = `/api/v1/attachments/by-hash/${digest}/content?book_id=${lin.bookId}`
  expect((await lin.get(path)).status).toBe(404)
})

test('a form has twenty parts at most, and is taken only where one is asked for', async () => {
  const receipts = Array.from({ length: 19 }, (_, number) => png(`${number}`))
  expect((await upload(lin, lin.bookId, ...receipts)).status).toBe(200)
  expect((await upload(lin, lin.bookId, ...receipts, png('20'))).status).toBe(413)

  const body = new FormData()
  body.set('name', '东京')
  const headers = { authorization: `Bearer ${lin.token}` }
  const reply = await fetch(`${household.address()}/api/books`, { method: 'POST', headers, body })
  expect(reply.status).toBe(415)
})

/** Begins to send a form that all but fills what one person may send at once. */
async function beginLarge({ token }: Person) {
  const large = request(`${household.address()}/api/v1/attachments`, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${token}`,
      'content-type': 'multipart/form-data; boundary=x',
      'content-length': 99.5 * 2 ** 20,
      expect: '100-continue',
    },
  })
  large.on('error', () => {})
  large.flushHeaders()
  await once(large, 'continue')
  large.write('--x\r\ncontent-disposition: form-data; name="files"; filename="a"\r\n\r\nabc')
  return large
}

test('neither one person nor several fill the memory with large forms at once', async () => {
  const large = await beginLarge(lin)
  const receipt = png('x'.repeat(9 * 2 ** 20))
  expect((await upload(lin, lin.bookId, png('small'))).status).toBe(200)
  expect((await upload(lin, lin.bookId, receipt)).status).toBe(429)
  const ofAnyLength = { body: new Blob(['{}']).stream(), duplex: 'half' }
  const headers = { authorization: `Bearer ${lin.token}`, 'content-type': 'application/json' }
  const reply = await fetch(`${household.address()}/api/books`, { method: 'POST', headers, ...ofAnyLength })
  expect(reply.status).toBe(429)

  const mama = await household.register()
  expect((await upload(mama, mama.bookId, receipt)).status).toBe(200)
  const another = await beginLarge(await household.register())
  expect((await upload(mama, mama.bookId, receipt)).status).toBe(429)
  expect((await upload(mama, mama.bookId, png('small'))).status).toBe(200)

  large.destroy()
  another.destroy()
  await expect.poll(async () => (await upload(lin, lin.bookId, receipt)).status).toBe(200)
})
