import { Refusal } from './refusal'
import type { App } from './serve'

/** A form with ten pictures of a receipt fits in. */
export const MOST_AT_ONCE = 100 * 2 ** 20

/** The longest push. Each person may send as much, however much others do. */
export const LONGEST_PUSH = 8 * 2 ** 20

/**
 * What is sent lies in the memory until it is answered. One person may send no more at once than the largest form, and
 * everybody together no more than two of them.
 */
export function limitMemory(scope: App) {
  const taken = new Map<string, number>()
  let all = 0
  scope.addHook('onRequest', async ({ user, headers, routeOptions: { config } }, { raw }) => {
    const most = config.form ? MOST_AT_ONCE : LONGEST_PUSH
    const told = headers['content-length'] ?? (headers['transfer-encoding'] ? most : 0)
    const size = Math.min(Number(told), most)
    if (!size || config.form?.folder) return
    const own = (taken.get(user.id) ?? 0) + size
    if (own > LONGEST_PUSH && (own > MOST_AT_ONCE || all + size > 2 * MOST_AT_ONCE))
      throw new Refusal(429, '同时传来的内容太多，请稍后再试')
    taken.set(user.id, own)
    all += size
    raw.once('close', () => {
      all -= size
      const left = taken.get(user.id)! - size
      if (left) taken.set(user.id, left)
      else taken.delete(user.id)
    })
  })
}
