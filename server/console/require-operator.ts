import type { Database } from '../database/database'
import { requireLogin } from '../people/require-login'
import { isOperator } from '../people/users'
import { Refusal } from '../requests/refusal'
import type { App } from '../requests/serve'
import { hasPass } from './passes'
import type { Unlocks } from './unlocks'

// The page knows both by their codes, whatever it believed before.
const ENTRANCE = {
  code: 'ENTRANCE_CLOSED',
  message: '管理入口已关闭，请在新标签页里打开管理链接，再回到这里重试',
}
const LOCKED = { code: 'CONSOLE_LOCKED', message: '请先解锁明文，再进行这项操作' }

/** Lets only operators through to the routes of `scope`, and only in a browser that has passed the entrance. */
export function requireOperator(scope: App, database: Database, unlocks: Unlocks) {
  requireLogin(scope, database)
  scope.decorateRequest('isUnlocked', false)
  scope.addHook('onRequest', async (request) => {
    if (!isOperator(request.user)) throw new Refusal(403, '需要管理员权限访问')
    if (!hasPass(database, request)) throw new Refusal(403, ENTRANCE.message, ENTRANCE)
    request.isUnlocked = unlocks.secondsLeft(request) > 0
    if (request.routeOptions.config.needs === 'unlocked') assertUnlocked(request)
  })
}

/** For what needs it in some cases only. */
export function assertUnlocked({ isUnlocked }: { isUnlocked: boolean }) {
  if (!isUnlocked) throw new Refusal(423, LOCKED.message, LOCKED)
}
