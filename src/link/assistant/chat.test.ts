import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setActiveBook } from '@/storage/active-book'
import { answerRequests, emptyDevice, later, refusal, signInHere } from '../test-household'
import { streamAiChat } from './chat'

const STREAM = 'POST /api/v1/ai/chat/stream'
const request = { message_id: 'm1', content: '昨天打车23.5' }

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

afterEach(() => vi.unstubAllGlobals())

const streamOf = (pieces: (string | Uint8Array)[]) =>
  new Response(
    new ReadableStream({
      start(stream) {
        for (const piece of pieces) {
          stream.enqueue(typeof piece === 'string' ? new TextEncoder().encode(piece) : piece)
        }
        stream.close()
      },
    }),
  )

async function hear(reply: Response) {
  answerRequests({ [STREAM]: reply })
  const previews: string[] = []
  const end = await streamAiChat(request, (preview) => previews.push(preview)).catch(
    ({ message }: Error) => message,
  )
  return [...previews, end]
}

const delta = (preview: string) => `event: delta\ndata: ${JSON.stringify({ preview })}\n\n`
const RESULT = 'event: result\ndata: {"id":"a1"}\n\n'
const INTERRUPTED = '连接已中断，请重试核对原消息；不会重复扣费'
const bytes = new TextEncoder().encode(delta('打车') + RESULT)

test.each([
  ['all at once', [delta('打') + delta('打车') + RESULT], ['打', '打车', { id: 'a1' }]],
  ['cut within a character', [bytes.slice(0, 35), bytes.slice(35)], ['打车', { id: 'a1' }]],
  ['cut between CR and LF', ['event: result\r\ndata: {"id":"a1"}\r\n\r', '\n'], [{ id: 'a1' }]],
  ['data in two lines', ['event:result\ndata:{"id":\ndata: "a1"}\n\n'], [{ id: 'a1' }]],
  ['events that say nothing', ['event: delta\n\nevent: ping\ndata: ?\n\n', RESULT], [{ id: 'a1' }]],
  ['a sentence of the server', ['event: error\ndata: {"detail":"请稍候"}\n\n'], ['请稍候']],
  ['one with a code', ['event: error\ndata: {"detail":{"code":"X","message":"请稍候"}}\n\n'], ['请稍候']],
  ['an error without words', ['event: error\ndata: {"status":500}\n\n'], ['AI 请求失败']],
  ['an end without a result', [delta('打'), 'event: result\ndata: {"id"'], ['打', INTERRUPTED]],
])('%s', async (_what, pieces, heard) => expect(await hear(streamOf(pieces))).toEqual(heard))

test('an answer may fill 4 MiB and no more', async () => {
  const filler = new Uint8Array(4 * 1024 * 1024 - RESULT.length - 2).fill(32)
  expect(await hear(streamOf([filler, '\n\n', RESULT]))).toEqual([{ id: 'a1' }])
  expect(await hear(streamOf([filler, '\n\n\n', RESULT]))).toEqual(['回复超出显示上限，请查看会话历史'])
})

test('a refusal is told in the words of the server', async () => {
  expect(await hear(refusal(403, { detail: { message: '您已不在这个账本中' } }))).toEqual([
    '您已不在这个账本中',
  ])
  expect(await hear(refusal(400))).toEqual(['发送失败'])
})

test('nobody hears the rest of an answer about another book', async () => {
  const turned = later()
  answerRequests({
    [STREAM]: new Response(
      new ReadableStream({
        async start(stream) {
          stream.enqueue(new TextEncoder().encode(delta('打')))
          await turned.promise
          stream.enqueue(new TextEncoder().encode(RESULT))
        },
      }),
    ),
  })
  const answer = streamAiChat(request, () => {
    setActiveBook('book-2')
    turned.settle()
  })
  await expect(answer).rejects.toThrow('账号或账本已切换，请在原账号核对消息')
})
