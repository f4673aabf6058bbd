import { effectScope, inject, onScopeDispose, provide, type InjectionKey } from 'vue'
import { getUserKey } from '@/platform/app-storage'

type Keep = <T>(make: () => T) => T

const KEEP: InjectionKey<Keep> = Symbol('what the console keeps')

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
  let scope = effectScope(true)
  const things = new Map<() => unknown, unknown>()

  provide(KEEP, <T>(make: () => T) => {
    if (owner !== getUserKey()) {
      owner = getUserKey()
      scope.stop()
      scope = effectScope(true)
      things.clear()
    }
    if (!things.has(make)) things.set(make, scope.run(make))
    return things.get(make) as T
  })
  onScopeDispose(() => scope.stop())
}
