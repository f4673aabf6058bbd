import { PasswordLogin, Registration, type AuthConfig, type LoginResponse } from '@/protocol/people'
import { FIRST_BOOK } from '../books/books'
import { isFamilyCode } from '../books/invitations'
import { createBook } from '../books/new-book'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { takes, type App } from '../requests/routes'
import { openLogin } from './logins'
import type { PasswordTrials } from './password-trials'
import { hashPassword, isPassword, NOBODYS_PASSWORD } from './passwords'
import { addUser, describeUser, findUserByPhone, type User } from './users'

/** What this server can't do: it sends no messages and knows nobody who could vouch for a caller. */
const UNAVAILABLE = {
  '/api/auth/send-code': '本机服务器不能发送短信，请使用密码登录',
  '/api/auth/login-code': '本机服务器不支持短信登录，请使用密码登录',
  '/api/auth/wechat-login': '本机服务器不支持微信登录，请使用密码登录',
}

export function signInRoutes(app: App, database: Database, trials: PasswordTrials, takesNewcomers: boolean) {
  app.get('/api/auth/config', (): { data: AuthConfig } => ({
    data: { sms_enabled: false, allow_password_register: takesNewcomers },
  }))

  app.post('/api/auth/register', takes(Registration), async ({ body, ip }) => {
    if (!takesNewcomers) throw new Refusal(403, '这里不再接受注册，请联系管理这台服务器的人')
    const { phone, password, invite_code = '' } = body
    if (password !== password.trim()) throw new Refusal(422, '登录密码的首尾不能有空格')
    trials.welcome(ip)

    const hash = await hashPassword(password)
    return database.transaction(() => {
      if (findUserByPhone(database, phone)) throw new Refusal(400, '该手机号已注册，请直接登录')
      const user = addUser(database, {
        phone,
        password: hash,
        invitedBy: findInviter(invite_code.trim().toUpperCase()),
      })
      createBook(database, user.id, { name: FIRST_BOOK, currency: 'CNY', isDefault: true })
      return signIn(user)
    })
  })

  app.post('/api/auth/login', takes(PasswordLogin), async ({ body, ip }) => {
    const phone = body.username.trim()
    const user = findUserByPhone(database, phone)
    const right = await trials.attempt({ account: phone, address: ip }, () =>
      isPassword(body.password, user?.password ?? NOBODYS_PASSWORD),
    )
    if (!user || !right) throw new Refusal(400, '账号不存在或密码错误')
    return signIn(user)
  })

  for (const [path, detail] of Object.entries(UNAVAILABLE)) {
    app.post(path, () => {
      throw new Refusal(400, detail)
    })
  }

  const signIn = (user: User): LoginResponse => ({
    token: openLogin(database, user.id),
    user: describeUser(user),
  })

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
