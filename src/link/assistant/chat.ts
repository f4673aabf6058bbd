import { Failure } from '@/base/failure'
import type { AiChatRequest, AiChatResult } from '@/protocol/assistant'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity } from '@/storage/identity'
import { assertSameBook } from '../books/same-book'
import { formatApiError, refusalOf } from '../requests/api-errors'
import { ask, send } from '../requests/ask'
import { createEventReader } from './event-stream'

const ANSWERS_WITHIN_MS = 65_000
const MOST_BYTES = 4 * 1024 * 1024

const UNREAD = '对话没有读到，请稍后重试'
const SWITCHED = '账号或账本已切换，请在原账号核对消息'
const INTERRUPTED = '连接已中断，请重试核对原消息；不会重复扣费'

/** The person's conversation in the active book, if they have begun one. */
export const fetchChatSessions = () =>
  ask('GET /api/v1/ai/chat/sessions', { book_id: getActiveBookId() }, UNREAD)

export const fetchChatMessages = (session_id: string) =>
  ask('GET /api/v1/ai/chat/messages', { book_id: getActiveBookId(), query: { session_id } }, UNREAD)

/** Tells whether the conversation is gone for good. */
export async function clearChatSession(id: string): Promise<boolean> {
  return (await send('DELETE /api/v1/ai/chat/sessions/:id/clear', { book_id: getActiveBookId(), id })).ok
}

/** Books the record that the card of an answer shows. */
export const commitChatCard = (message_id: string) =>
  ask('POST /api/v1/ai/chat/commit-card', { book_id: getActiveBookId(), body: { message_id } }, '入账失败')

/** Says something to the assistant. While it answers, `onPreview` hears all that it has written so far. */
export async function streamAiChat(
  request: AiChatRequest,
  onPreview?: (preview: string) => void,
): Promise<AiChatResult> {
  const identity = captureIdentity()
  const { book_id = identity.bookId } = request
  const reply = await send(
    'POST /api/v1/ai/chat/stream',
    { book_id, body: { ...request, book_id } },
    { patience: ANSWERS_WITHIN_MS },
  )
  assertSameBook(identity, SWITCHED)
  if (!reply.ok) throw await refusalOf(reply, '发送失败')
  if (!reply.body) throw new Failure('当前连接不支持流式响应，请重试核对原消息')

  const readEvents = createEventReader()
  let size = 0
  for await (const piece of piecesOf(reply.body)) {
    assertSameBook(identity, SWITCHED)
    size += piece.length
    if (size > MOST_BYTES) throw new Failure('回复超出显示上限，请查看会话历史')
    for (const { name, data } of readEvents(piece)) {
      if (name === 'delta') onPreview?.(JSON.parse(data).preview)
      if (name === 'result') return JSON.parse(data)
      if (name === 'error') throw new Failure(formatApiError(JSON.parse(data), 'AI 请求失败'))
    }
  }
  assertSameBook(identity, SWITCHED)
  throw new Failure(INTERRUPTED)
}

async function* piecesOf(stream: ReadableStream<Uint8Array>) {
  const reader = stream.getReader()
  try {
    while (true) {
      const { done, value } = await reader.read().catch(explainBreak)
      if (done) return
      yield value
    }
  } finally {
    reader.cancel().catch(() => {})
    reader.releaseLock()
  }
}

/** Each browser has words of its own for a line that breaks in the middle. */
function explainBreak(error: Error): never {
  throw error.name === 'TimeoutError' ? error : new Failure(INTERRUPTED, { cause: error })
}
