import { Failure } from '@/base/failure'
import type { PushedEvent } from '@/ledger/outbox-event'
import { getUserKey } from '@/platform/app-storage'
import type { BootstrapPage } from '@/protocol/downloads'
import type { DeltaPage } from '@/protocol/feed'
import type { MutationQuestion, MutationStatusReply, SyncPushBatch, SyncPushResult } from '@/protocol/push'
import { withQuery } from '../requests/addresses'
import {
  askServer,
  get,
  messageOr,
  post,
  within,
  type Refusal,
  type ServerRequest,
} from '../requests/ask-server'
import { apiFetch } from '../requests/request'
import { sessionFetch } from '../requests/session-fetch'

const MOST_EVENTS = 500

export async function pushEventBatch(events: PushedEvent[]) {
  if (events.length > MOST_EVENTS) throw new Failure(`每批同步最多 ${MOST_EVENTS} 个操作`)
  const isConditional = events.some((event) => event.entity_type === 'account_adjust')
  const path = isConditional ? '/api/sync/batch-push-conditional' : '/api/sync/batch-push'
  const refusal = (reply: Response) =>
    isConditional && [404, 405].includes(reply.status)
      ? '云端尚不支持安全调账，请升级服务端；调账与后续账目继续保留在本机'
      : messageOr('批量同步请求失败')(reply)
  const { data } = await ask<{ data: SyncPushResult }>(post<SyncPushBatch>(path, { events }), refusal)
  return data
}

/** What changed on the server after `sinceSeq`. The page is the reply's `data`. */
export function fetchDeltaPage(bookId: string, sinceSeq = 0, limit = 500) {
  const query = { since_seq: sinceSeq, limit, book_id: bookId || undefined }
  return ask<{ data: DeltaPage }>(get(withQuery('/api/sync/delta', query)), '拉取增量差量失败')
}

export function fetchBootstrapPage(bookId: string, cursor?: string, limit = 500) {
  const query = { book_id: bookId, limit, cursor }
  return checkBook<BootstrapPage>(bookId, get(withQuery('/api/sync/bootstrap', query)))
}

/** Asks what became of events whose reply never came. */
export function fetchMutationStatus(bookId: string, events: PushedEvent[], includeTransferHistory = false) {
  const history = includeTransferHistory ? { include_transfer_history: true } : {}
  const question: MutationQuestion = { book_id: bookId, events, ...history }
  return checkBook<MutationStatusReply>(bookId, post('/api/sync/mutation-status', question))
}

/** Asks the server to refuse these events should they still arrive. */
export function cancelMutations(bookId: string, events: PushedEvent[]) {
  const question: MutationQuestion = { book_id: bookId, events }
  return checkBook<MutationStatusReply>(bookId, post('/api/sync/cancel-mutations', question))
}

export async function checkServerHealth(): Promise<boolean> {
  try {
    return (await apiFetch('/api/health', { signal: AbortSignal.timeout(2_500) })).ok
  } catch {
    return false
  }
}

async function checkBook<Answer extends { book_id: string }>(bookId: string, request: ServerRequest) {
  if (getUserKey() === 'guest' || !bookId) throw new Failure('请先登录并选择账本')
  const reply = await ask<Answer & { data?: Answer }>(request, messageOr('同步核对失败'))
  const answer = reply.data ?? reply
  if (answer.book_id !== bookId) throw new Failure('同步响应不属于指定账本')
  return answer
}

const ask = <Answer>(request: ServerRequest, refusal: Refusal) =>
  askServer<Answer>(sessionFetch, within(30_000, request), refusal, '账号或账本已切换，同步响应未应用')
