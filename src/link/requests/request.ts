import { announce } from '@/platform/events'
import { WEB_ENTRY_ID } from '@/platform/run-mode'
import { getAuthToken, isRemoteAuthRequired, markLoginExpired } from '../login/credentials'
import { setVaultToken } from '../login/privileges'
import { apiUrl } from './addresses'
import { buildAuthHeaders } from './auth-headers'

/**
 * The road to the server. It knows who is signed in and nothing of a ledger: `bookFetch` does. A refusal is returned as
 * the reply it is; what throws is a missing network.
 */
export async function apiFetch(path: string, options: RequestInit = {}): Promise<Response> {
  if (isRemoteAuthRequired() && !path.startsWith('/api/auth/')) return expiredLoginReply()

  const token = getAuthToken()
  const headers = requestHeaders(options)
  const reply = await fetch(apiUrl(path), { ...options, headers })

  const carriedLogin = headers.get('Authorization') === `Bearer ${token}`
  const isSameLogin = () => token !== undefined && token === getAuthToken()
  if (carriedLogin && (await saysLoginExpired(path, reply)) && isSameLogin()) markLoginExpired()
  if (saysVaultLocked(path, reply) && isSameLogin()) lockVault()
  return reply
}

function requestHeaders({ body, headers }: RequestInit): Headers {
  const isJson = typeof body === 'string' && /^[{[]/.test(body)
  const own = new Headers(headers)
  if (isJson && !own.has('Content-Type')) own.set('Content-Type', 'application/json')
  return buildAuthHeaders(own)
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
