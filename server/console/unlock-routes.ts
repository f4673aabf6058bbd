import { UnlockRequest } from '@/protocol/console/unlock'
import type { Household } from '../household'
import { confirmPassword } from '../people/profile'
import { requireAsker } from '../people/require-login'
import {
  CODE_REFUSED,
  describeSecondFactor,
  hasSecondFactor,
  keepSecondFactor,
  makeSecondFactor,
  spendCode,
} from '../people/second-factors'
import type { User } from '../people/users'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { UNLOCKED_SECONDS, type Unlocks } from './unlocks'

const RECOVERY_CODES = 5

export function unlockRoutes(app: App, { database, trials, log }: Household, unlocks: Unlocks) {
  serve(app, 'GET /api/admin/auth/privacy-status', { needs: 'operator' }, (request) => ({
    data: {
      has_2fa_configured: hasSecondFactor(database, request.user.id),
      is_unlocked: request.isUnlocked,
      remaining_seconds: unlocks.secondsLeft(request),
    },
  }))

  serve(
    app,
    'POST /api/admin/auth/unlock-privacy',
    { needs: 'operator', takes: UnlockRequest },
    async (request) => {
      const { user, body } = request
      const isNew = !hasSecondFactor(database, user.id)
      if (isNew) await confirmPassword(trials, request, body.code)
      else await confirmCode(user.id, body.code)
      // A new password ends the login, also while the old one is checked.
      requireAsker(database, request)
      // Two windows may have asked at once: the first one shows the codes.
      if (isNew && hasSecondFactor(database, user.id)) {
        throw new Refusal(409, '二次验证刚刚设置好，请输入动态口令')
      }
      const setup = isNew ? addSecondFactor(user) : {}
      log(request, isNew ? '设置了二次验证，并解锁明文' : '解锁明文')
      const token = unlocks.open(request)
      return { data: { token, expires_in: UNLOCKED_SECONDS, is_new_setup: isNew, ...setup } }
    },
  )

  serve(app, 'POST /api/admin/auth/lock-privacy', { needs: 'operator' }, (request) => {
    unlocks.close(request)
    return { status: 'ok' }
  })

  function addSecondFactor(user: User) {
    const factor = makeSecondFactor(RECOVERY_CODES)
    keepSecondFactor(database, user.id, factor)
    return describeSecondFactor(factor, user)
  }

  async function confirmCode(userId: string, code: string) {
    const check = async () => spendCode(database, userId, code, 'unlock')
    const right = await trials.attempt({ factor: userId }, check, '口令尝试')
    if (!right) throw new Refusal(400, CODE_REFUSED)
  }
}
