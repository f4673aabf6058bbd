import { codeOf, Failure } from '@/base/failure'
import { appStorage } from '@/platform/app-storage'
import { entryHeaders } from '@/platform/run-mode'
import type { AuthConfig, HeldLedger, LoginResponse, Registration, StoredUser } from '@/protocol/people'
import type { RequestName, Sent } from '@/protocol/requests'
import { apiUrl } from '../requests/addresses'
import { NO_ANSWER } from '../requests/api-errors'
import { ask } from '../requests/ask'
import { completeLogin } from './complete-login'

/** Passwords take the server a moment on purpose, and a family may come all at once. */
const PATIENCE = 30_000

const UNENCRYPTED = '这个地址没有加密，不能在这里登录。请改用 https 开头的地址，或在运行服务的电脑上打开。'

export const loginByPassword = (username: string, password: string, held?: HeldLedger) =>
  login('POST /api/auth/login', { body: { username, password, held } }, '登录失败', {
    headers: entryHeaders(),
    advice: '请检查网络连接或服务器配置',
  })

export const loginByCode = (phone: string, code: string, held?: HeldLedger) =>
  login('POST /api/auth/login-code', { body: { phone, code, held } }, '验证码登录失败', {
    headers: entryHeaders(),
  })

export const wechatLogin = () => login('POST /api/auth/wechat-login', {}, '微信登录失败')

export const registerAccount = (body: Registration) => login('POST /api/auth/register', { body }, '注册失败')

export const sendSmsCode = (phone: string) =>
  askOpenly('POST /api/auth/send-code', { body: { phone } }, '验证码发送失败')

export async function verify2FALogin(temp_token: string, code: string): Promise<LoginResponse> {
  const sent = { body: { temp_token, code } }
  const reply = await ask('POST /api/auth/2fa-verify', sent, '2FA 核验失败', { headers: entryHeaders() })
  await completeLogin(reply)
  return reply
}

/** What the login screen may offer until the server has answered. */
export const PASSWORDS_ONLY: AuthConfig = {
  sms_enabled: false,
  wechat_enabled: false,
  allow_password_register: true,
}

export const fetchAuthConfig = async (): Promise<AuthConfig> =>
  (await askOpenly('GET /api/auth/config', {}, '')).data

export async function fetchCurrentUser(): Promise<{ user: StoredUser }> {
  const reply = await ask('GET /api/auth/me', {}, '获取用户失败')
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
  const body = { password, username }
  await ask('POST /api/auth/verify-password', { body }, '密码验证失败，请核对密码')
  return true
}

type Login = 'register' | 'login' | 'login-code' | 'wechat-login'

async function login<Name extends `POST /api/auth/${Login}`>(
  name: Name,
  sent: Sent<Name>,
  failure: string,
  way?: OpenWay,
): Promise<LoginResponse> {
  // Browsers keep their cryptography from such a page, and the ledger needs it.
  if (!crypto.subtle) throw new Failure(UNENCRYPTED)
  const reply = await askOpenly(name, sent, failure, way)
  if (!reply.require_2fa) await completeLogin(reply)
  return reply
}

interface OpenWay {
  headers?: Record<string, string>
  /** What may help those whom the server does not answer. */
  advice?: string
}

/** For those who are not signed in: such a request carries no credentials. */
const askOpenly = <Name extends RequestName>(
  name: Name,
  sent: Sent<Name>,
  failure: string,
  { headers, advice = '请检查网络连接' }: OpenWay = {},
) =>
  ask(name, sent, failure, { openly: true, patience: PATIENCE, headers }).catch((error) => {
    // Something may have answered in the server's place, and tells more.
    if (codeOf(error) !== NO_ANSWER || !error.cause) throw error
    const address = new URL(apiUrl(name.split(' ')[1]!), location.href).href
    throw new Failure(`无法连接至服务器 (${address})，${advice}`, { code: NO_ANSWER })
  })
