import { PasswordQuestion, type StoredUser } from '@/protocol/people'
import type { Database } from '../database/database'
import { Refusal } from '../requests/refusal'
import { takes, type App } from '../requests/routes'
import { closeLogin } from './logins'
import type { PasswordTrials } from './password-trials'
import { isPassword } from './passwords'
import { describeUser } from './users'

export function profileRoutes(app: App, database: Database, trials: PasswordTrials) {
  app.get('/api/auth/me', ({ user }): { user: StoredUser } => ({ user: describeUser(user) }))

  // The login says whose password it must be; the name sent along may be another person's of this device.
  app.post('/api/auth/verify-password', takes(PasswordQuestion), async ({ body, login, user }) => {
    // Strangers who guess at the same account must not keep its owner waiting.
    const right = await trials.attempt({ login }, () => isPassword(body.password, user.password))
    if (!right) throw new Refusal(400, '密码验证失败，请核对密码')
    return { status: 'ok' }
  })

  app.post('/api/auth/logout', ({ login }) => {
    closeLogin(database, login)
    return { status: 'ok' }
  })
}
