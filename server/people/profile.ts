import type { FastifyRequest } from 'fastify'
import { PasswordQuestion } from '@/protocol/people'
import type { Household } from '../household'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { closeLogin } from './logins'
import type { PasswordTrials } from './password-trials'
import { isPassword } from './passwords'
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

/** The login says whose password it must be; the name sent along may be another person's of this device. */
export async function confirmPassword(
  trials: PasswordTrials,
  { login, user }: Pick<FastifyRequest, 'login' | 'user'>,
  password: string,
) {
  // Strangers who guess at the same account must not keep its owner waiting.
  const right = await trials.attempt({ login }, () => isPassword(password, user.password))
  if (!right) throw new Refusal(400, '密码验证失败，请核对密码')
}
