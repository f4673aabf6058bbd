import { effectScope, inject, onScopeDispose, provide, type InjectionKey } from 'vue'
import { getUserKey } from '@/platform/app-storage'

type Keep = <T>(make: () => T) => T

const KEEP: InjectionKey<Keep> = Symbol('what the console keeps')
const SHARE: InjectionKey<Keep> = Symbol('what the parts of the console share')

/**
 * What is chosen and half written on a page of the console. It is made when a component first needs it, outlives the page,
 * and waits for the same operator when the login ends:
 *
 *   const useFilters = kept(() => ({ keyword: ref(''), type: ref('all') }))
 *
 * What the server tells has no place here: it goes with the page that asked for it.
 */
export const kept =
  <T>(make: () => T) =>
  (): T =>
    inject(KEEP)!(make)

/** For the console's view. Another operator finds nothing of the one before. */
export function provideKept() {
  let owner = ''
  let keeper = createKeeper()

  provide(KEEP, (make) => {
    if (owner !== getUserKey()) {
      owner = getUserKey()
      keeper.end()
      keeper = createKeeper()
    }
    return keeper.keep(make)
  })
  onScopeDispose(() => keeper.end())
}

/**
 * What the server tells to several parts of the console, as to a page and to its badge in the sidebar. It is asked when one of
 * them first needs it, and forgotten when the login ends:
 *
 *   const useTwoFactor = shared(() => useAnswer(() => ask('GET /api/admin/2fa/status', …)))
 */
export const shared =
  <T>(make: () => T) =>
  (): T =>
    inject(SHARE)!(make)

/** For the frame around the pages. */
export function provideShared() {
  const { keep, end } = createKeeper()
  provide(SHARE, keep)
  onScopeDispose(end)
}

function createKeeper() {
  const scope = effectScope(true)
  const things = new Map<() => unknown, unknown>()
  const keep: Keep = <T>(make: () => T) => {
    if (!things.has(make)) things.set(make, scope.run(make))
    return things.get(make) as T
  }
  return { keep, end: () => scope.stop() }
}
