import { announce } from '@/platform/events'
import { WEB_ENTRY_ID } from '@/platform/run-mode'
import { getAuthToken, isRemoteAuthRequired, markLoginExpired } from '../login/credentials'
import { setAdminPrivilegeToken, setVaultToken } from '../login/privileges'
import { apiUrl } from './addresses'
import { BOOK_LEFT, ENTRANCE_CLOSED, LOGIN_ENDED } from './api-errors'
import { buildAuthHeaders } from './auth-headers'

/** For what the server works on for a while. Nobody waits for ever: a line may be dead without anybody saying so. */
export const LONGEST_WAIT = 3 * 60_000

export interface ApiOptions extends RequestInit {
  /** Hears how much of the body is with the server, from 0 to 1. */
  onProgress?: (share: number) => void
}

let leaveBook: (bookId: string) => Promise<unknown> = async () => {}

/** Sets what happens when the server says that the person is no longer a member of a book. */
export function setBookLeftHandler(handler: typeof leaveBook) {
  leaveBook = handler
}

/**
 * The road to the server. It knows who is signed in. A refusal is returned as the reply it is; what throws is a missing
 * network.
 */
export async function apiFetch(path: string, { onProgress, ...options }: ApiOptions = {}): Promise<Response> {
  if (isRemoteAuthRequired() && !path.startsWith('/api/auth/')) return expiredLoginReply()

  const token = getAuthToken()
  const headers = buildAuthHeaders(options.headers)
  const signal = options.signal ?? AbortSignal.timeout(LONGEST_WAIT)
  const request = { ...options, headers, signal }
  const reply = await (onProgress
    ? (await import('./upload')).upload(apiUrl(path), request, onProgress)
    : fetch(apiUrl(path), request))

  const carriedLogin = headers.get('Authorization') === `Bearer ${token}`
  const isSameLogin = () => token !== undefined && token === getAuthToken()
  if (carriedLogin && (await saysLoginExpired(path, reply)) && isSameLogin()) markLoginExpired()
  if (saysVaultLocked(path, reply) && isSameLogin()) lockVault()
  // The server has forgotten the unlock: a restart ends it.
  if (saysConsoleLocked(path, reply)) setAdminPrivilegeToken()
  const { code, book_id } = await banSaidBy(reply)
  if (code === ENTRANCE_CLOSED) announce('admin:entrance-closed')
  // Whoever reads the refusal finds the book gone from the device.
  if (code === BOOK_LEFT && book_id && isSameLogin()) {
    await leaveBook(book_id).catch((error) => console.warn('[Link] 账本未能从本机移除，稍后再试:', error))
  }
  return reply
}

/** For a request that ends when its time is up, or before that when its caller wants it no more. */
export function endAfter(patience: number, withdrawn?: AbortSignal): AbortSignal {
  const late = AbortSignal.timeout(patience)
  if (!withdrawn) return late
  // Safari 16.4 and Chrome 108 have no `AbortSignal.any`.
  const end = new AbortController()
  for (const signal of [withdrawn, late]) {
    if (signal.aborted) end.abort(signal.reason)
    signal.addEventListener('abort', () => end.abort(signal.reason))
  }
  return end.signal
}

function expiredLoginReply(): Response {
  const problem = {
    code: LOGIN_ENDED,
    message: '云端登录已过期，本机仍可记账；请重新登录后继续同步',
  }
  const headers = { 'Content-Type': 'application/json' }
  return new Response(JSON.stringify({ error: problem, detail: problem }), { status: 401, headers })
}

async function saysLoginExpired(path: string, reply: Response): Promise<boolean> {
  const asksWhoIAm = path === '/api/auth/me'
  if (path.startsWith('/api/auth/') && !asksWhoIAm) return false
  if (reply.status !== 401 && !(WEB_ENTRY_ID && asksWhoIAm && reply.status === 403)) return false
  const body = await readCopyOf(reply)
  return ![body?.error?.code, body?.detail?.code].includes('INVALID_VAULT_PIN')
}

/** Some things are asked for by an id of their own, so the server names the book that they are in. */
async function banSaidBy(reply: Response): Promise<{ code?: string; book_id?: string }> {
  if (reply.status !== 403) return {}
  return (await readCopyOf(reply))?.detail ?? {}
}

const readCopyOf = (reply: Response): Promise<any> =>
  reply
    .clone()
    .json()
    .catch(() => undefined)

const saysVaultLocked = (path: string, reply: Response) =>
  path.startsWith('/api/v1/portfolio/') && [401, 403, 423].includes(reply.status)

const saysConsoleLocked = (path: string, { status }: Response) =>
  status === 423 && /^\/api\/(v1\/)?admin\//.test(path)

function lockVault() {
  setVaultToken()
  announce('cq:vault-locked')
}
