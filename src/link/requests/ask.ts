import { Failure } from '@/base/failure'
import { activeBookKey, appStorage, storedUserId } from '@/platform/app-storage'
import type { Answer, RequestName, Sent } from '@/protocol/requests'
import { apiUrl, withQuery } from './addresses'
import { explainBreak, readJsonResponse } from './api-errors'
import { once } from './once'
import { apiFetch, endAfter, type ApiOptions } from './request'

/** A line may be dead without anybody saying so, and nobody looks at a page for longer that has no answer. */
const PATIENCE = 15_000

/** How a request goes, where it is not like the others. */
interface Way extends Pick<ApiOptions, 'cache' | 'headers' | 'keepalive' | 'onProgress'> {
  /** The longest wait for the answer, in ms. */
  patience?: number
  /** Withdraws the request. */
  signal?: AbortSignal
  /** Says nothing of who asks. */
  openly?: boolean
}

/** A reply as it came, for whoever needs more of it than the answer. */
interface Reply<Name extends RequestName> extends Response {
  json: () => Promise<Answer<Name>>
}

/**
 * Asks the server, and gives its answer:
 *
 *   ask('PUT /api/books/:book_id/members/:member', { book_id, member, body }, '更新成员信息失败')
 *
 * A refusal throws what the server says, else `otherwise`, with a `code` by which callers tell the cases apart. The answer
 * to a question is only for whoever asked it. What became of a deed is told also to those who have changed the person or
 * the book meanwhile, unless there is a sentence for those who have `switched`.
 */
export async function ask<Name extends RequestName>(
  name: Name,
  sent: Sent<Name>,
  otherwise: string,
  { switched, ...way }: Way & { switched?: string } = {},
): Promise<Answer<Name>> {
  const asker = whoAsks(sent)
  const hear = async (key?: string) =>
    readJsonResponse(await send(name, key ? { ...sent, key } : sent, way), otherwise)
  const answer = await ('once' in sent ? once(JSON.stringify([name, sent]), hear) : hear())
  const isForAsker = switched !== undefined || name.startsWith('GET ')
  if (isForAsker && asker !== whoAsks(sent)) throw new Failure(switched ?? '账号或账本已切换，已取消旧响应')
  return answer
}

/**
 * The road below `ask`, for files, streams and whatever stands in the head of a reply. A refusal is returned as the reply
 * that it is.
 */
export async function send<Name extends RequestName>(
  name: Name,
  sent: Sent<Name>,
  { patience = PATIENCE, signal, openly, headers, ...options }: Way = {},
): Promise<Reply<Name>> {
  const { body, key, book_id } = sent as Record<string, any>
  if (book_id === '') throw new Failure('尚未选择本机账本')
  const request = {
    ...options,
    signal: endAfter(patience, signal),
    method: name.split(' ')[0],
    headers: new Headers(headers),
    body: body instanceof FormData ? body : JSON.stringify(body),
  }
  if (typeof request.body === 'string') request.headers.set('Content-Type', 'application/json')
  if (key) request.headers.set('Idempotency-Key', key)

  const path = addressOf(name, sent)
  const reply = await (openly ? fetch(apiUrl(path), request) : apiFetch(path, request)).catch(explainBreak)
  const told = reply.headers.get('X-CoinQuill-Book-ID')
  if (told && book_id && told !== book_id) throw new Failure('响应账本与请求不一致')
  return reply
}

/** Where a request goes, below the address of the server. A book that the path does not name stands in the query. */
export function addressOf<Name extends RequestName>(name: Name, sent: Sent<Name>): string {
  const { query = {}, ...values } = sent as Record<string, any>
  const address = name.split(' ')[1]!
  const path = address.replace(/:(\w+)/g, (_, value: string) => encodeURIComponent(values[value]))
  return withQuery(path, address.includes(':book_id') ? query : { book_id: values.book_id, ...query })
}

/** Somebody with their login, and the book that they have open, if the request is about one. */
function whoAsks(sent: object): string {
  const userId = storedUserId()
  const book = 'book_id' in sent && localStorage.getItem(activeBookKey(userId))
  return JSON.stringify([userId, appStorage.getItem('cq_token'), book])
}
