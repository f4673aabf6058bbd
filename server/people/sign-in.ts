import type { FastifyInstance } from 'fastify'
import { createBook } from '../books/new-book'
import type { Database } from '../database/database'
import { textField } from '../requests/fields'
import { Refusal } from '../requests/refusal'
import { openLogin } from './logins'
import type { PasswordTrials } from './password-trials'
import { hashPassword, isPassword, NOBODYS_PASSWORD } from './passwords'
import { addUser, describeUser, findUserByPhone } from './users'

const SHORTEST_PASSWORD = 6

/** What this server can't do: it sends no messages and knows nobody who could vouch for a caller. */
const UNAVAILABLE = {
  '/api/auth/send-code': '本机服务器不能发送短信，请使用密码登录',
  '/api/auth/login-code': '本机服务器不支持短信登录，请使用密码登录',
  '/api/auth/wechat-login': '本机服务器不支持微信登录，请使用密码登录',
}

export function signInRoutes(app: FastifyInstance, database: Database, trials: PasswordTrials) {
  app.get('/api/auth/config', () => ({ data: { sms_enabled: false, allow_password_register: true } }))

  app.post('/api/auth/register', async ({ body }) => {
    const phone = textField(body, 'phone')
    const password = textField(body, 'password')
    const inviteCode = textField(body, 'invite_code').trim().toUpperCase()
    if (!/^\d{11}$/.test(phone)) throw new Refusal(422, '请输入正确的11位手机号码')
    if (password !== password.trim()) throw new Refusal(422, '登录密码的首尾不能有空格')
    if ([...password].length < SHORTEST_PASSWORD) throw new Refusal(422, '设置的登录密码至少需要 6 位字符')

    const hash = await hashPassword(password)
    return database.transaction(() => {
      if (findUserByPhone(database, phone)) throw new Refusal(400, '该手机号已注册，请直接登录')
      const user = addUser(database, { phone, password: hash, invitedBy: findInviter(inviteCode) })
      createBook(database, user.id, { name: '我的账本', currency: 'CNY', isDefault: true })
      return { token: openLogin(database, user.id), user: describeUser(user) }
    })
  })

  app.post('/api/auth/login', async ({ body, ip }) => {
    const phone = textField(body, 'username').trim()
    const password = textField(body, 'password')
    const user = findUserByPhone(database, phone)
    const right = await trials.attempt(phone, ip, () =>
      isPassword(password, user?.password ?? NOBODYS_PASSWORD),
    )
    if (!user || !right) throw new Refusal(400, '账号不存在或密码错误')
    return { token: openLogin(database, user.id), user: describeUser(user) }
  })

  for (const [path, detail] of Object.entries(UNAVAILABLE)) {
    app.post(path, () => {
      throw new Refusal(400, detail)
    })
  }

  function findInviter(code: string): string | undefined {
    if (!code) return undefined
    const inviter = database.get<{ id: string }>('SELECT id FROM users WHERE invite_code = ?', code)
    if (!inviter) throw new Refusal(422, '邀请码不存在，请核对或留空')
    return inviter.id
  }
}
