import { Failure } from '@/ledger/failure'
import { announce } from '@/platform/events'
import { WEB_ENTRY_ID } from '@/platform/run-mode'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { apiUrl } from './addresses'
import { buildAuthHeaders } from './auth-headers'
import { getAuthToken, isRemoteAuthRequired, markLoginExpired } from '../login/credentials'
import { setVaultToken } from '../login/privileges'

export type MetadataList = 'categories' | 'accounts'

/** The ledger request's book, and the user, login and book choice that it was sent for. */
interface BookScope {
  path: string
  bookId: string
  identity: SessionIdentity
}

const BOOK_PATHS =
  /^\/api\/((assets|analytics|transactions|accounts|categories|preferences|import|budgets|v1\/(insights|subscriptions|portfolio|automation|ai\/chat))(?=[/?]|$)|user\/profile-stats(?=\?|$))/

/** Counts this page's writes to the lists of `<user>:<book>:<list>`: a list asked for before a write is out of date. */
export const metadataMutationCounters = new Map<string, number>()

let refreshMetadata: (list: MetadataList) => Promise<void> = async () => {}

export function setMetadataRefreshHandler(handler: typeof refreshMetadata) {
  refreshMetadata = handler
}

export const isBookScopedPath = (path: string) => BOOK_PATHS.test(path)

/**
 * The road to the server. A refusal is returned as the reply it is; what throws is a missing network, and a reply that
 * comes after the user or the book has changed.
 */
export async function apiFetch(path: string, options: RequestInit = {}): Promise<Response> {
  const scope = isBookScopedPath(path) ? scopeToBook(path) : undefined
  if (isRemoteAuthRequired() && !path.startsWith('/api/auth/')) return expiredLoginReply()

  const token = getAuthToken()
  const headers = requestHeaders(options)
  const changedList = isWrite(options) ? metadataListOf(path) : undefined
  if (scope && changedList) countMetadataWrite(scope, changedList)

  const reply = await fetch(apiUrl(scope?.path ?? path), { ...options, headers })

  if (scope) {
    assertSameBook(scope, reply)
    guardBody(scope, reply, changedList)
  }
  const carriedLogin = headers.get('Authorization') === `Bearer ${token}`
  const isSameLogin = () => token !== undefined && token === getAuthToken()
  if (carriedLogin && (await saysLoginExpired(path, reply)) && isSameLogin()) markLoginExpired()
  if (saysVaultLocked(path, reply) && isSameLogin()) lockVault()
  return reply
}

function scopeToBook(path: string): BookScope {
  const identity = captureIdentity()
  if (!identity.bookId) throw new Failure('尚未选择本机账本')
  const named = new URL(path, 'http://server').searchParams.get('book_id')
  if (named !== null) return { path, bookId: named, identity }
  const addition = `${path.includes('?') ? '&' : '?'}book_id=${encodeURIComponent(identity.bookId)}`
  return { path: path + addition, bookId: identity.bookId, identity }
}

function assertSameBook(scope: BookScope, reply: Response) {
  if (!isIdentityCurrent(scope.identity)) throw new Failure('账号或账本已切换，已取消旧响应')
  const answered = reply.headers.get('X-CoinQuill-Book-ID')
  if (answered && answered !== scope.bookId) throw new Failure('响应账本与请求不一致')
}

/** The book may change while the body is still arriving. */
function guardBody(scope: BookScope, reply: Response, changedList?: MetadataList) {
  const readJson = reply.json.bind(reply)
  reply.json = async () => {
    const body = await readJson()
    assertSameBook(scope, reply)
    if (changedList && reply.ok) {
      countMetadataWrite(scope, changedList)
      await refreshMetadata(changedList)
      assertSameBook(scope, reply)
    }
    return body
  }
}

function requestHeaders({ body, headers }: RequestInit): Headers {
  const isJson = typeof body === 'string' && /^[{[]/.test(body)
  const own = new Headers(headers)
  if (isJson && !own.has('Content-Type')) own.set('Content-Type', 'application/json')
  return buildAuthHeaders(own)
}

const isWrite = ({ method = 'GET' }: RequestInit) => !/^(GET|HEAD)$/i.test(method)

const metadataListOf = (path: string) =>
  /^\/api\/(categories|accounts)(?=[/?]|$)/.exec(path)?.[1] as MetadataList | undefined

function countMetadataWrite({ identity }: BookScope, list: MetadataList) {
  const key = `${identity.userId}:${identity.bookId}:${list}`
  metadataMutationCounters.set(key, (metadataMutationCounters.get(key) ?? 0) + 1)
}

function expiredLoginReply(): Response {
  const problem = {
    code: 'REMOTE_AUTH_REQUIRED',
    message: '云端登录已过期，本机仍可记账；请重新登录后继续同步',
  }
  const headers = { 'Content-Type': 'application/json' }
  return new Response(JSON.stringify({ error: problem, detail: problem }), { status: 401, headers })
}

async function saysLoginExpired(path: string, reply: Response): Promise<boolean> {
  const asksWhoIAm = path === '/api/auth/me'
  if (path.startsWith('/api/auth/') && !asksWhoIAm) return false
  if (reply.status !== 401 && !(WEB_ENTRY_ID && asksWhoIAm && reply.status === 403)) return false
  const body = await reply
    .clone()
    .json()
    .catch(() => undefined)
  return ![body?.error?.code, body?.detail?.code].includes('INVALID_VAULT_PIN')
}

const saysVaultLocked = (path: string, reply: Response) =>
  path.startsWith('/api/v1/portfolio/') && [401, 403, 423].includes(reply.status)

function lockVault() {
  setVaultToken()
  announce('cq:vault-locked')
}
