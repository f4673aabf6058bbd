import type { FastifyRequest } from 'fastify'
import {
  CodeLogin,
  CodeRequest,
  PasswordLogin,
  Registration,
  SecondFactorLogin,
  type HeldLedger,
  type LoginResponse,
} from '@/protocol/people'
import { FIRST_BOOK } from '../books/new-book'
import { isFamilyCode } from '../books/invitations'
import type { Household } from '../household'
import { networkOf } from '../requests/networks'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { findHome, openLogin, rememberHome } from '../people/logins'
import { openAccount } from './new-account'
import { hashPassword, isPassword, NOBODYS_PASSWORD } from '../people/passwords'
import { CODE_REFUSED, hasSecondFactor, spendCode } from '../people/second-factors'
import { describeUser, findUserByName, isOperator, NORMAL, readName, type User } from '../people/users'
import { isWebEntry } from '../people/web-entry'
import { issueSmsCode, spendSmsCode } from '../sms/codes'
import { readGateway } from '../sms/gateway'
import { sendMessage } from '../sms/send-message'
import { createHalfLogins } from './half-logins'
import { assertNotReplaced, readHeldLedger } from './held-ledger'

/** However busy they are: nobody finds a console that was left open yesterday. */
const OPERATORS_LOGIN = 3600_000

type Sender = Pick<FastifyRequest, 'ip' | 'headers'>

export function signInRoutes(app: App, { database, trials, log, takesNewcomers }: Household) {
  const halfLogins = createHalfLogins()

  serve(app, 'GET /api/auth/config', {}, () => ({
    data: {
      sms_enabled: readGateway(database).enabled,
      wechat_enabled: false,
      allow_password_register: takesNewcomers,
    },
  }))

  serve(app, 'POST /api/auth/register', { takes: Registration }, async (request) => {
    assertTakesNewcomers()
    const { body, ip } = request
    const { phone, password, code = '', invite_code = '', held } = body
    if (password !== password.trim()) throw new Refusal(422, '登录密码的首尾不能有空格')
    trials.welcome(networkOf(ip))

    const hash = await hashPassword(password)
    const signedIn = database.transaction(() => {
      if (findUserByName(database, phone)) throw new Refusal(400, '该手机号已注册，请直接登录')
      const invitedBy = findInviter(invite_code.trim().toUpperCase())
      if (readGateway(database).enabled && !spendSmsCode(database, phone, code)) return undefined
      const ledger = readHeldLedger(database, phone, held)
      const user = openAccount(database, { phone, password: hash, invitedBy }, FIRST_BOOK, ledger)
      return signIn(user, request)
    })
    return signedIn ?? refuseCode()
  })

  serve(app, 'POST /api/auth/login', { takes: PasswordLogin }, async (request) => {
    const { body, ip, headers } = request
    comesByWebEntry(request)
    const name = readName(body.username)
    const known = findUserByName(database, name)
    // Whoever guesses at a number from elsewhere must not keep its owner out at home.
    const home = known && findHome(database, known.id, ip)
    const counted = { ...(home ? { home } : { account: name }), network: networkOf(ip) }
    const right = await trials.attempt(counted, () =>
      isPassword(body.password, known?.password ?? NOBODYS_PASSWORD),
    )
    // Meanwhile they may have been banned, or have got a new password.
    const user = findUserByName(database, name)
    if (!user || !right || user.password !== known?.password) {
      if (user) note(user, request, '登录被拒：密码错误')
      throw new Refusal(400, '账号不存在或密码错误')
    }
    if (headers['x-coinquill-admin-login'] && !isOperator(user)) {
      throw new Refusal(403, '非管理员账号无权访问 Backyard')
    }
    assertNotBanned(user)
    assertNotReplaced(database, user, body.held)
    if (!hasSecondFactor(database, user.id)) return signIn(user, request)
    return { code: 202, require_2fa: true, temp_token: halfLogins.open(user) }
  })

  serve(app, 'POST /api/auth/2fa-verify', { takes: SecondFactorLogin }, async (request) => {
    const { temp_token, code } = request.body
    comesByWebEntry(request)
    const waiting = halfLogins.find(temp_token)
    const user = waiting && findUserByName(database, waiting.phone)
    // Whoever has a new password since then knows why.
    if (!user || user.password !== waiting.password) {
      throw new Refusal(400, '登录验证已过期，请重新输入密码')
    }
    assertNotBanned(user)
    const check = async () => spendCode(database, user.id, code, 'sign_in')
    if (!(await trials.attempt({ factor: user.id }, check, '口令尝试'))) {
      note(user, request, '登录被拒：动态口令错误')
      throw new Refusal(400, CODE_REFUSED)
    }
    halfLogins.close(temp_token)
    return signIn(user, request)
  })

  serve(app, 'POST /api/auth/send-code', { takes: CodeRequest }, async ({ body: { phone }, ip }) => {
    assertTakesCodes()
    // Nobody reads off which numbers have an account here, or uses up the messages of the family.
    trials.askForCode(networkOf(ip))
    if (!findUserByName(database, phone)) assertTakesNewcomers()
    const code = issueSmsCode(database, phone, readGateway(database).expire_seconds)
    // The message may go out all the same, so the code counts, and the next one has to wait.
    await sendMessage(database, phone, code).catch((error: Error) => {
      console.warn('A code could not be sent:', error.message)
      throw new Refusal(424, '短信没有发出去，请过一分钟再试，或联系管理这台服务器的人')
    })
    return {}
  })

  serve(app, 'POST /api/auth/login-code', { takes: CodeLogin }, async (request) => {
    assertTakesCodes()
    const { phone, code, held } = request.body
    let signedIn: LoginResponse | undefined
    const tryCode = async () => {
      signedIn = database.transaction(() => {
        if (!spendSmsCode(database, phone, code)) return undefined
        const user = findUserByName(database, phone) ?? welcome(phone, held)
        if (isOperator(user)) throw new Refusal(403, '管理员请使用密码登录')
        assertNotBanned(user)
        assertNotReplaced(database, user, held)
        return signIn(user, request)
      })
      return Boolean(signedIn)
    }
    // A few wrong tries end a code: nobody ends those of others for as long as they like.
    await trials.attempt({ network: networkOf(request.ip) }, tryCode, '验证码尝试')
    return signedIn ?? refuseCode()
  })

  // This server knows nobody who could vouch for a caller.
  serve(app, 'POST /api/auth/wechat-login', {}, () => {
    throw new Refusal(400, '本机服务器不支持微信登录，请使用密码登录')
  })

  function assertTakesNewcomers() {
    if (!takesNewcomers) throw new Refusal(403, '这里不再接受注册，请联系管理这台服务器的人')
  }

  function assertTakesCodes() {
    if (!readGateway(database).enabled) throw new Refusal(400, '这里没有开启短信验证，请使用密码登录')
  }

  /** Whoever comes by a code alone has no password until an operator sets one. */
  function welcome(phone: string, held?: HeldLedger): User {
    assertTakesNewcomers()
    const ledger = readHeldLedger(database, phone, held)
    return openAccount(database, { phone, password: NOBODYS_PASSWORD }, FIRST_BOOK, ledger)
  }

  /** Refuses whoever comes by a private address of old. */
  function comesByWebEntry({ headers }: Sender): boolean {
    const id = headers['x-coinquill-web-entry']
    if (id === undefined) return false
    if (!isWebEntry(database, String(id))) throw new Refusal(403, 'Web 入口已更换，请向管理员索取新链接')
    return true
  }

  function signIn(user: User, request: Sender): LoginResponse {
    // The address may have been renewed while the password was checked.
    const byWebEntry = comesByWebEntry(request)
    rememberHome(database, user.id, request.ip)
    note(user, request, '登录')
    const endsAt = isOperator(user) ? Date.now() + OPERATORS_LOGIN : undefined
    return { token: openLogin(database, user.id, { endsAt, byWebEntry }), user: describeUser(user) }
  }

  /** The family comes and goes unwatched. */
  function note(user: User, { ip, headers }: Sender, deed: string) {
    if (isOperator(user)) log({ user, ip, headers }, deed)
  }

  function findInviter(code: string): string | undefined {
    if (!code) return undefined
    const inviter = database.get<{ id: string }>('SELECT id FROM users WHERE invite_code = ?', code)
    if (inviter) return inviter.id
    if (isFamilyCode(code)) {
      throw new Refusal(422, '这是家庭账本的口令：请先留空注册，再到「我的账本」的「口令加入」中输入')
    }
    throw new Refusal(422, '邀请码不存在，请核对或留空')
  }
}

function refuseCode(): never {
  throw new Refusal(400, '验证码不对或已失效，请核对后重试，或重新获取')
}

/** Only whoever has proved that it is theirs learns of it. */
function assertNotBanned({ status }: User) {
  if (status !== NORMAL) throw new Refusal(403, '这个账号已被封禁，请联系管理这台服务器的人')
}
