import { Refusal } from './refusal'
import type { App } from './serve'

/** A form with ten pictures of a receipt fits in. */
export const MOST_AT_ONCE = 100 * 2 ** 20

/** What one person sends lies in the memory until it is answered. All of it together may be no more than the largest form. */
export function limitMemory(scope: App) {
  const taken = new Map<string, number>()
  scope.addHook('onRequest', async ({ user, headers, routeOptions: { config, bodyLimit } }, { raw }) => {
    if (config.form?.folder) return
    const most = config.form ? MOST_AT_ONCE : bodyLimit
    const size = Number(headers['content-length'] ?? (headers['transfer-encoding'] ? most : 0))
    const others = taken.get(user.id) ?? 0
    if (others && others + size > MOST_AT_ONCE) throw new Refusal(429, '同时传来的内容太多，请稍后再试')
    taken.set(user.id, others + size)
    raw.once('close', () => {
      const left = taken.get(user.id)! - size
      if (left) taken.set(user.id, left)
      else taken.delete(user.id)
    })
  })
}
