import { Failure } from '@/base/failure'
import { appStorage } from '@/platform/app-storage'
import { entryHeaders } from '@/platform/run-mode'
import type {
  AuthConfig,
  LoginResponse,
  PasswordLogin,
  PasswordQuestion,
  Registration,
  StoredUser,
} from '@/protocol/people'
import { apiUrl } from '../requests/addresses'
import { readJsonResponse } from '../requests/api-errors'
import { completeLogin } from './complete-login'
import { askServer, detailOr, get, post, type ServerRequest } from '../requests/ask-server'
import { apiFetch } from '../requests/request'

const UNENCRYPTED = '这个地址没有加密，不能在这里登录。请改用 https 开头的地址，或在运行服务的电脑上打开。'

export const loginByPassword = (username: string, password: string) =>
  login(
    { ...post<PasswordLogin>('/api/auth/login', { username, password }), headers: entryHeaders() },
    '登录失败',
    '请检查网络连接或服务器配置',
  )

export const loginByCode = (phone: string, code: string) =>
  login(post('/api/auth/login-code', { phone, code }), '验证码登录失败')

export const wechatLogin = () => login(post('/api/auth/wechat-login'), '微信登录失败')

export const registerAccount = (form: Registration) => login(post('/api/auth/register', form), '注册失败')

export const sendSmsCode = (phone: string) =>
  askOpenly<{ debug_code?: string }>(post('/api/auth/send-code', { phone }), '验证码发送失败')

export async function verify2FALogin(temp_token: string, code: string): Promise<LoginResponse> {
  const request = { ...post('/api/auth/2fa-verify', { temp_token, code }), headers: entryHeaders() }
  const reply = await askServer<LoginResponse>(apiFetch, request, detailOr('2FA 核验失败'))
  await completeLogin(reply)
  return reply
}

/** What the login screen may offer. An unreachable server offers passwords only. */
export async function fetchAuthConfig(): Promise<AuthConfig> {
  const reply = await askOpenly<{ data: AuthConfig }>(get('/api/auth/config'), '').catch(() => undefined)
  return reply?.data ?? { sms_enabled: false, allow_password_register: true }
}

export async function fetchCurrentUser(): Promise<{ user: StoredUser }> {
  const reply = await askServer<{ user: StoredUser }>(apiFetch, get('/api/auth/me'), '获取用户失败')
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
  const request = post<PasswordQuestion>('/api/auth/verify-password', { password, username })
  await askServer(apiFetch, request, detailOr('密码验证失败，请核对密码'))
  return true
}

async function login(request: ServerRequest, failure: string, advice?: string): Promise<LoginResponse> {
  // Browsers keep their cryptography from such a page, and the ledger needs it.
  if (!crypto.subtle) throw new Failure(UNENCRYPTED)
  const reply = await askOpenly<LoginResponse>(request, failure, advice)
  if (!reply.require_2fa) await completeLogin(reply)
  return reply
}

/** For those who are not signed in: such a request carries no credentials. */
async function askOpenly<Answer>(
  { path, body, ...options }: ServerRequest,
  failure: string,
  advice = '请检查网络连接',
): Promise<Answer> {
  const address = new URL(apiUrl(path), location.href).href
  const headers = new Headers(options.headers)
  if (body) headers.set('Content-Type', 'application/json')
  const reply = await fetch(address, { ...options, headers, body: JSON.stringify(body) }).catch(() => {
    throw new Failure(`无法连接至服务器 (${address})，${advice}`)
  })
  return readJsonResponse(reply, failure)
}
