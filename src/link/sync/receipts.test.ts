import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { listen } from '@/platform/events'
import { setActiveBook } from '@/storage/active-book'
import { getSyncHealth } from '@/storage/delivery'
import { captureIdentity } from '@/storage/identity'
import { leaveBook } from '@/storage/leave-book'
import { resolveReceiptImage, saveReceiptAttachments, uploadPendingReceipts } from './receipts'
import { answerRequests, emptyDevice, refusal, signInHere } from '../test-household'
import { lineCut, slowLine } from './test-sync-server'

const picture = (content: string) => ({
  blob: new Blob([content], { type: 'image/jpeg' }),
  filename: `${content}.jpg`,
})
const image = () => new Response('x', { headers: { 'Content-Type': 'image/png' } })
const save = (...contents: string[]) => saveReceiptAttachments(contents.map(picture), captureIdentity())
const waiting = async () => (await getSyncHealth()).attachmentCount

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:shown')
})

test('a picture is on the device before it is sent, once, under its own address', async () => {
  const sent = answerRequests({})
  const [first, second, again] = await save('a', 'b', 'a')
  expect(first).toMatch(/^\/api\/v1\/attachments\/by-hash\/[0-9a-f]{64}\/content\?book_id=book-1$/)
  expect(again).toBe(first)
  expect(second).not.toBe(first)
  expect(await waiting()).toBe(2)
  expect(await resolveReceiptImage(first!)).toMatchObject({ url: 'blob:shown' })
  expect(sent).toEqual([])
})

test('nothing is kept when one picture is empty or too large', async () => {
  const large = { filename: 'large', blob: new Blob([new Uint8Array(10 * 1024 * 1024 + 1)]) }
  for (const wrong of [picture(''), large]) {
    const saved = saveReceiptAttachments([picture('a'), wrong], captureIdentity())
    await expect(saved).rejects.toThrow('单张凭证请保持在 10MB 以内')
  }
  expect(await waiting()).toBe(0)
})

test('an upload that fails lets the next one pass, and is tried again', async () => {
  const digests = (await save('a', 'b', 'c')).map((address) => /by-hash\/(\w+)/.exec(address)![1])
  const refused = [...digests].sort().at(-1)
  const items = digests.map((sha256) => ({
    book_id: 'book-1',
    sha256,
    status: sha256 === refused ? 'FAILED' : 'READY',
  }))
  const answer = vi.fn().mockReturnValue({ items }).mockImplementationOnce(lineCut)
  answerRequests({ 'POST /api/v1/attachments': answer })
  await uploadPendingReceipts()
  expect([answer.mock.calls.length, await waiting()]).toEqual([3, 2])
  await uploadPendingReceipts()
  expect([answer.mock.calls.length, await waiting()]).toEqual([5, 1])
})

test('a picture has a minute and more to be sent', async () => {
  const [address] = await save('a')
  const sha256 = /by-hash\/(\w+)/.exec(address!)![1]
  answerRequests({
    'POST /api/v1/attachments': { items: [{ book_id: 'book-1', sha256, status: 'READY' }] },
  })
  slowLine(60)
  await uploadPendingReceipts()
  expect(await waiting()).toBe(0)
})

test('a picture that the server will never take waits no longer, is told of, and stays on the device', async () => {
  const [address] = await save('a')
  const told = vi.fn()
  onTestFinished(listen('sync:receipt_refused', ({ detail }) => told(detail)))
  const upload = 'POST /api/v1/attachments'
  answerRequests({ [upload]: refusal(503) })
  await uploadPendingReceipts()
  expect(await waiting()).toBe(1)
  answerRequests({ [upload]: refusal(422, { detail: '凭证必须是图片' }) })
  await uploadPendingReceipts()
  expect(await waiting()).toBe(0)
  expect(told.mock.calls).toEqual([[{ filename: 'a.jpg', refusal: '凭证必须是图片' }]])
  expect(await resolveReceiptImage(address!)).toMatchObject({ url: 'blob:shown' })
})

test('a picture that waited when its owner was removed from the book is sent once they are back', async () => {
  await save('a')
  await leaveBook('book-1')
  const sent = answerRequests({ 'POST /api/v1/attachments': refusal(503) })
  await uploadPendingReceipts()
  expect([sent.length, await waiting()]).toEqual([0, 0])

  localStorage.setItem('cq_cached_books:u:user-1', JSON.stringify([{ id: 'book-1' }]))
  await uploadPendingReceipts()
  expect([sent.length, await waiting()]).toEqual([1, 1])
})

describe('a picture that is shown', () => {
  test.each([
    ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
    ['https://elsewhere.example/a.png?token=secret&size=2', 'https://elsewhere.example/a.png?size=2'],
    ['/logo.png', `${location.origin}/logo.png`],
  ])('from %s needs no request', async (source, url) => {
    expect(await resolveReceiptImage(source)).toEqual({ url })
  })

  test('from an old address is asked for where it lies now', async () => {
    const sent = answerRequests({ 'GET /api/assets/receipts/a.png': image })
    expect(await resolveReceiptImage('/uploads/receipts/a.png')).toMatchObject({ url: 'blob:shown' })
    expect(sent[0]!.query).toEqual({ book_id: 'book-1' })
  })

  test('belongs to the open book', async () => {
    const [address] = await save('a')
    setActiveBook('book-2')
    await expect(resolveReceiptImage(address!)).rejects.toThrow('凭证不属于当前账本')
  })

  test('is a picture', async () => {
    answerRequests({ 'GET /api/assets/receipts/a.png': new Response('<html>') })
    await expect(resolveReceiptImage('/api/assets/receipts/a.png')).rejects.toThrow('凭证响应不是图片')
    await expect(resolveReceiptImage('/api/assets/receipts/b.png')).rejects.toThrow('凭证暂不可用')
  })
})
