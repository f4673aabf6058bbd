import type { FastifyRequest } from 'fastify'
import { PasswordQuestion } from '@/protocol/people'
import type { Household } from '../household'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { closeLogin } from './logins'
import type { PasswordTrials } from './password-trials'
import { isPassword, NOBODYS_PASSWORD } from './passwords'
import { describeUser } from './users'

export function profileRoutes(app: App, { database, trials, publicUrl }: Household) {
  serve(app, 'GET /api/auth/me', {}, ({ user }) => ({ user: describeUser(user) }))

  serve(app, 'GET /api/auth/invite-info', {}, ({ user: { id, invite_code } }) => ({
    invite_code,
    invite_count: database.get<{ friends: number }>(
      'SELECT count(*) AS friends FROM users WHERE invited_by = ?',
      id,
    )!.friends,
    share_url: publicUrl && `${publicUrl}/?invite=${invite_code}#/`,
  }))

  serve(app, 'POST /api/auth/verify-password', { takes: PasswordQuestion }, async ({ body, login, user }) => {
    await confirmPassword(trials, { login, user }, body.password)
    return { status: 'ok' }
  })

  serve(app, 'POST /api/auth/logout', {}, ({ login }) => {
    closeLogin(database, login)
    return { status: 'ok' }
  })
}

/** Whoever came by a code alone. */
const NO_PASSWORD = '这个账号是用短信验证码注册的，还没有登录密码。请联系管理这台服务器的人，在后台设置一个'

/** The login says whose password it must be; the name sent along may be another person's of this device. */
export async function confirmPassword(
  trials: PasswordTrials,
  { login, user }: Pick<FastifyRequest, 'login' | 'user'>,
  password: string,
) {
  if (user.password === NOBODYS_PASSWORD) throw new Refusal(400, NO_PASSWORD)
  // Strangers who guess at the same account must not keep its owner waiting.
  const right = await trials.attempt({ login }, () => isPassword(password, user.password))
  if (!right) throw new Refusal(400, '密码验证失败，请核对密码')
}
