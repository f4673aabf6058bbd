import { CodeLogin, CodeRequest, PasswordLogin, Registration, type LoginResponse } from '@/protocol/people'
import { FIRST_BOOK } from '../books/books'
import { isFamilyCode } from '../books/invitations'
import { createBook } from '../books/new-book'
import type { Household } from '../household'
import { networkOf } from '../requests/networks'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { findHome, openLogin, rememberHome } from '../people/logins'
import { hashPassword, isPassword, NOBODYS_PASSWORD } from '../people/passwords'
import { addUser, describeUser, findUserByPhone, type User } from '../people/users'

export function signInRoutes(app: App, { database, trials, takesNewcomers }: Household) {
  serve(app, 'GET /api/auth/config', {}, () => ({
    data: { sms_enabled: false, wechat_enabled: false, allow_password_register: takesNewcomers },
  }))

  serve(app, 'POST /api/auth/register', { takes: Registration }, async ({ body, ip }) => {
    if (!takesNewcomers) throw new Refusal(403, '这里不再接受注册，请联系管理这台服务器的人')
    const { phone, password, invite_code = '' } = body
    if (password !== password.trim()) throw new Refusal(422, '登录密码的首尾不能有空格')
    trials.welcome(networkOf(ip))

    const hash = await hashPassword(password)
    return database.transaction(() => {
      if (findUserByPhone(database, phone)) throw new Refusal(400, '该手机号已注册，请直接登录')
      const user = addUser(database, {
        phone,
        password: hash,
        invitedBy: findInviter(invite_code.trim().toUpperCase()),
      })
      createBook(database, user.id, { name: FIRST_BOOK, currency: 'CNY', isDefault: true })
      return signIn(user, ip)
    })
  })

  serve(app, 'POST /api/auth/login', { takes: PasswordLogin }, async ({ body, ip }) => {
    const phone = body.username.trim()
    const user = findUserByPhone(database, phone)
    // Whoever guesses at a number from elsewhere must not keep its owner out at home.
    const home = user && findHome(database, user.id, ip)
    const counted = { ...(home ? { home } : { account: phone }), network: networkOf(ip) }
    const right = await trials.attempt(counted, () =>
      isPassword(body.password, user?.password ?? NOBODYS_PASSWORD),
    )
    if (!user || !right) throw new Refusal(400, '账号不存在或密码错误')
    return signIn(user, ip)
  })

  // This server sends no messages, and knows nobody who could vouch for a caller.
  serve(app, 'POST /api/auth/send-code', { takes: CodeRequest }, () => {
    throw new Refusal(400, '本机服务器不能发送短信，请使用密码登录')
  })
  serve(app, 'POST /api/auth/login-code', { takes: CodeLogin }, () => {
    throw new Refusal(400, '本机服务器不支持短信登录，请使用密码登录')
  })
  serve(app, 'POST /api/auth/wechat-login', {}, () => {
    throw new Refusal(400, '本机服务器不支持微信登录，请使用密码登录')
  })

  function signIn(user: User, address: string): LoginResponse {
    rememberHome(database, user.id, address)
    return { token: openLogin(database, user.id), user: describeUser(user) }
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
