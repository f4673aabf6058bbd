import { codeOf, Failure } from '@/base/failure'
import type { PushedEvent } from '@/ledger/outbox-event'
import { getUserKey } from '@/platform/app-storage'
import { NOT_FOUND } from '../requests/api-errors'
import { ask } from '../requests/ask'
import { heedRefusal } from './sync-status'

const MOST_EVENTS = 500
const UNSENT = '批量同步请求失败'
const FAILED = '同步核对失败'
const way = { patience: 30_000, switched: '账号或账本已切换，同步响应未应用' }

export async function pushEventBatch(events: PushedEvent[]) {
  if (events.length > MOST_EVENTS) throw new Failure(`每批同步最多 ${MOST_EVENTS} 个操作`)
  const sent = { body: { events } }
  const isConditional = events.some((event) => event.entity_type === 'account_adjust')
  const reply = isConditional
    ? await ask('POST /api/sync/batch-push-conditional', sent, UNSENT, way).catch(explainOldServer)
    : await ask('POST /api/sync/batch-push', sent, UNSENT, way)
  return reply.data
}

function explainOldServer(error: unknown): never {
  if (codeOf(error) !== NOT_FOUND) throw error
  throw new Failure('云端尚不支持安全调账，请升级服务端；调账与后续账目继续保留在本机')
}

/** What changed on the server after `sinceSeq`. The page is the reply's `data`. */
export const fetchDeltaPage = (book_id: string, since_seq = 0, limit = 500) =>
  heedRefusal(
    book_id,
    ask('GET /api/sync/delta', { book_id, query: { since_seq, limit } }, '拉取增量差量失败', way),
  )

export const fetchBootstrapPage = (book_id: string, cursor?: string, limit = 500) =>
  checkBook(book_id, () => ask('GET /api/sync/bootstrap', { book_id, query: { limit, cursor } }, FAILED, way))

/** Asks what became of events whose reply never came. */
export function fetchMutationStatus(book_id: string, events: PushedEvent[], includeTransferHistory = false) {
  const history = includeTransferHistory ? { include_transfer_history: true } : {}
  const body = { book_id, events, ...history }
  return checkBook(book_id, () => ask('POST /api/sync/mutation-status', { book_id, body }, FAILED, way))
}

/** Asks the server to refuse these events should they still arrive. */
export const cancelMutations = (book_id: string, events: PushedEvent[]) =>
  checkBook(book_id, () =>
    ask('POST /api/sync/cancel-mutations', { book_id, body: { book_id, events } }, FAILED, way),
  )

/** Gives nothing when the server does not answer. A line that is slow carries records all the same. */
export const fetchServerHealth = () =>
  ask('GET /api/health', {}, '', { patience: 10_000 }).catch(() => undefined)

async function checkBook<Answer extends { book_id: string }>(
  bookId: string,
  question: () => Promise<Answer>,
) {
  if (getUserKey() === 'guest' || !bookId) throw new Failure('请先登录并选择账本')
  const reply: Answer & { data?: Answer } = await heedRefusal(bookId, question())
  const answer = reply.data ?? reply
  if (answer.book_id !== bookId) throw new Failure('同步响应不属于指定账本')
  return answer
}
