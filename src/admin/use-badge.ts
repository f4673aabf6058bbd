import { computed, toValue } from 'vue'
import { PAGES, type PageName } from './pages'

/** What stands beside the name of a page, in the sidebar and in the hub: nothing until it is known. */
export function useBadge(page: PageName) {
  const badge = PAGES[page].entry?.badge
  const told = typeof badge === 'function' ? badge() : badge
  return computed(() => {
    const known = toValue(told)
    return typeof known === 'string' ? { short: known, inHub: known } : known
  })
}
