import type { FastifyInstance } from 'fastify'
import { textField } from '../requests/fields'
import { Refusal } from '../requests/refusal'
import type { PasswordTrials } from './password-trials'
import { isPassword } from './passwords'
import { describeUser } from './users'

export function profileRoutes(app: FastifyInstance, trials: PasswordTrials) {
  app.get('/api/auth/me', ({ user }) => ({ user: describeUser(user) }))

  // The login says whose password it must be; the name sent along may be another person's of this device.
  app.post('/api/auth/verify-password', async ({ body, ip, user }) => {
    const password = textField(body, 'password')
    const right = await trials.attempt(user.phone, ip, () => isPassword(password, user.password))
    if (!right) throw new Refusal(400, '密码验证失败，请核对密码')
    return { status: 'ok' }
  })
}
