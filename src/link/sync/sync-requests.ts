import { Failure } from '@/ledger/failure'
import { getUserKey } from '@/platform/app-storage'
import type { PushedEvent } from '@/storage/push-batch'
import { withQuery } from '../requests/addresses'
import { endpoint, get, messageOr, post, type EndpointRequest } from '../requests/endpoint'
import { apiFetch } from '../requests/request'
import { sessionFetch } from '../requests/session-fetch'

const MOST_EVENTS = 500

const syncFetch = (path: string, options: RequestInit) =>
  sessionFetch(path, { ...options, signal: AbortSignal.timeout(30_000) }, '账号或账本已切换，同步响应未应用')

const push = endpoint(
  syncFetch,
  (events: PushedEvent[]) => post('/api/sync/batch-push', { events }),
  messageOr('批量同步请求失败'),
)
const pushWithAdjustments = endpoint(
  syncFetch,
  (events: PushedEvent[]) => post('/api/sync/batch-push-conditional', { events }),
  (reply) =>
    [404, 405].includes(reply.status)
      ? '云端尚不支持安全调账，请升级服务端；调账与后续账目继续保留在本机'
      : messageOr('批量同步请求失败')(reply),
)

export async function pushEventBatch(events: PushedEvent[]) {
  if (events.length > MOST_EVENTS) throw new Failure(`每批同步最多 ${MOST_EVENTS} 个操作`)
  const hasAdjustments = events.some((event) => event.entity_type === 'account_adjust')
  return (await (hasAdjustments ? pushWithAdjustments(events) : push(events))).data
}

/** What changed on the server after `sinceSeq`. The page is the reply's `data`. */
export const fetchDeltaPage = endpoint(
  syncFetch,
  (bookId: string, sinceSeq: number = 0, limit: number = 500) =>
    get(withQuery('/api/sync/delta', { since_seq: sinceSeq, limit, book_id: bookId || undefined })),
  '拉取增量差量失败',
)

export const fetchBootstrapPage = (bookId: string, cursor?: string, limit = 500) =>
  checkBook(bookId, get(withQuery('/api/sync/bootstrap', { book_id: bookId, limit, cursor })))

/** Asks what became of events whose reply never came. */
export function fetchMutationStatus(bookId: string, events: PushedEvent[], includeTransferHistory = false) {
  const history = includeTransferHistory ? { include_transfer_history: true } : {}
  return checkBook(bookId, post('/api/sync/mutation-status', { book_id: bookId, events, ...history }))
}

/** Asks the server to refuse these events should they still arrive. */
export const cancelMutations = (bookId: string, events: PushedEvent[]) =>
  checkBook(bookId, post('/api/sync/cancel-mutations', { book_id: bookId, events }))

export async function checkServerHealth(): Promise<boolean> {
  try {
    return (await apiFetch('/api/health', { signal: AbortSignal.timeout(2_500) })).ok
  } catch {
    return false
  }
}

const check = endpoint(syncFetch, (request: EndpointRequest) => request, messageOr('同步核对失败'))

async function checkBook(bookId: string, request: EndpointRequest) {
  if (getUserKey() === 'guest' || !bookId) throw new Failure('请先登录并选择账本')
  const reply = await check(request)
  const answer = reply.data ?? reply
  if (answer.book_id !== bookId) throw new Failure('同步响应不属于指定账本')
  return answer
}
