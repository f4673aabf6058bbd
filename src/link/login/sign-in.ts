import { Failure } from '@/ledger/failure'
import { appStorage } from '@/platform/app-storage'
import { entryHeaders } from '@/platform/run-mode'
import { apiUrl } from '../requests/addresses'
import { readJsonResponse } from '../requests/api-errors'
import { completeLogin } from './complete-login'
import { detailOr, endpoint, get, post, type EndpointRequest } from '../requests/endpoint'
import { apiFetch } from '../requests/request'

/** The user as the server describes them; kept on the device under `cq_user`. */
export interface StoredUser {
  id: string
  username?: string
  phone?: string
  nickname?: string
  avatar_url?: string
  role?: string
  invite_code?: string
}

export interface LoginResponse {
  token?: string
  user?: StoredUser
  message?: string
  /** 202 together with `require_2fa`: the login waits for a second factor, and `temp_token` names it. */
  code?: number
  require_2fa?: boolean
  temp_token?: string
}

export interface Registration {
  phone: string
  password: string
  code?: string
  invite_code?: string
}

export interface AuthConfig {
  sms_enabled: boolean
  allow_password_register: boolean
}

const UNENCRYPTED = '这个地址没有加密，不能在这里登录。请改用 https 开头的地址，或在运行服务的电脑上打开。'

export const loginByPassword = login(
  (username: string, password: string) => ({
    ...post('/api/auth/login', { username, password }),
    headers: entryHeaders(),
  }),
  '登录失败',
  '请检查网络连接或服务器配置',
)
export const loginByCode = login(
  (phone: string, code: string) => post('/api/auth/login-code', { phone, code }),
  '验证码登录失败',
)
export const wechatLogin = login(() => post('/api/auth/wechat-login'), '微信登录失败')
export const registerAccount = login((form: Registration) => post('/api/auth/register', form), '注册失败')
export const sendSmsCode = openEndpoint(
  (phone: string) => post('/api/auth/send-code', { phone }),
  '验证码发送失败',
)

const sendSecondFactor = endpoint(
  apiFetch,
  (temp_token: string, code: string) => ({
    ...post('/api/auth/2fa-verify', { temp_token, code }),
    headers: entryHeaders(),
  }),
  detailOr('2FA 核验失败'),
)
const readCurrentUser = endpoint(apiFetch, () => get('/api/auth/me'), '获取用户失败')
const sendPassword = endpoint(
  apiFetch,
  (password: string, username: string) => post('/api/auth/verify-password', { password, username }),
  detailOr('密码验证失败，请核对密码'),
)
const readAuthConfig = openEndpoint(() => get('/api/auth/config'), '')

export async function verify2FALogin(tempToken: string, code: string): Promise<LoginResponse> {
  const reply = await sendSecondFactor(tempToken, code)
  await completeLogin(reply)
  return reply
}

/** What the login screen may offer. An unreachable server offers passwords only. */
export async function fetchAuthConfig(): Promise<AuthConfig> {
  const reply = await readAuthConfig().catch(() => undefined)
  return reply?.data ?? { sms_enabled: false, allow_password_register: true }
}

export async function fetchCurrentUser(): Promise<{ user: StoredUser }> {
  const reply = await readCurrentUser()
  const stored: StoredUser = JSON.parse(appStorage.getItem('cq_user') ?? '{}')
  const invite_code = reply.user?.invite_code
  if (invite_code && stored.id === reply.user.id && stored.invite_code !== invite_code) {
    appStorage.setItem('cq_user', JSON.stringify({ ...stored, invite_code }))
  }
  return reply
}

/** Asks whether this is the user's password; a wrong one throws. */
export async function verifyUserPassword(
  password: string,
  username = localStorage.getItem('cq_last_phone') ?? '',
): Promise<true> {
  await sendPassword(password, username)
  return true
}

/** A request for those who are not signed in: it carries no credentials. */
function openEndpoint<Arguments extends unknown[]>(
  request: (...values: Arguments) => EndpointRequest,
  failure: string,
  advice = '请检查网络连接',
) {
  return async (...values: Arguments): Promise<any> => {
    const { path, body, ...options } = request(...values)
    const address = new URL(apiUrl(path), location.href).href
    const headers = new Headers(options.headers)
    if (body) headers.set('Content-Type', 'application/json')
    const reply = await fetch(address, { ...options, headers, body: JSON.stringify(body) }).catch(() => {
      throw new Failure(`无法连接至服务器 (${address})，${advice}`)
    })
    return readJsonResponse(reply, failure)
  }
}

function login<Arguments extends unknown[]>(
  request: (...values: Arguments) => EndpointRequest,
  failure: string,
  advice?: string,
) {
  const send = openEndpoint(request, failure, advice)
  return async (...values: Arguments): Promise<LoginResponse> => {
    // Browsers keep their cryptography from such a page, and the ledger needs it.
    if (!crypto.subtle) throw new Failure(UNENCRYPTED)
    const reply: LoginResponse = await send(...values)
    if (!reply.require_2fa) await completeLogin(reply)
    return reply
  }
}
