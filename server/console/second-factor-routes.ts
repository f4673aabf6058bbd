import { SecondFactorChange } from '@/protocol/console/security'
import type { Household } from '../household'
import {
  describeSecondFactor,
  hasSecondFactor,
  keepSecondFactor,
  makeSecondFactor,
  removeSecondFactor,
  type SecondFactor,
} from '../people/second-factors'
import { stepOf } from '../people/totp'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'

const RECOVERY_CODES = 8

/** The second factor is the one that the unlock asks for: whoever has not unlocked can't change it. */
export function secondFactorRoutes(app: App, { database, log }: Household) {
  /** Shown to their owners, who have not proved yet that they hold them. */
  const prepared = new Map<string, SecondFactor>()

  serve(app, 'GET /api/admin/2fa/status', { needs: 'operator' }, ({ user }) => ({
    data: { enabled: hasSecondFactor(database, user.id) },
  }))

  serve(app, 'POST /api/admin/2fa/setup', { needs: 'unlocked' }, ({ user }) => {
    const factor = makeSecondFactor(RECOVERY_CODES)
    prepared.set(user.id, factor)
    return { data: describeSecondFactor(factor, user) }
  })

  serve(app, 'POST /api/admin/2fa/toggle', { needs: 'unlocked', takes: SecondFactorChange }, (request) => {
    const { user, body } = request
    const factor = body.enabled ? proven(user.id, body.totp_code) : undefined
    database.transaction(() => {
      if (factor) keepSecondFactor(database, user.id, factor)
      else removeSecondFactor(database, user.id)
      log(request, factor ? '开启了二次验证' : '关闭了二次验证')
    })
    prepared.delete(user.id)
    return { status: 'ok' }
  })

  function proven(userId: string, code = ''): SecondFactor {
    const factor = prepared.get(userId)
    if (!factor) throw new Refusal(400, '请重新获取 TOTP 绑定密钥，再输入动态口令')
    if (!stepOf(factor.secret, code)) throw new Refusal(400, '动态口令不对，请核对后重试')
    return factor
  }
}
