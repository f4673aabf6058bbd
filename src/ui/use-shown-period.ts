import { computed, ref } from 'vue'
import { outlast } from './outlast'

/**
 * The month or year that a screen shows, as `present` names it. A chosen one stays for the next time; whoever left the
 * screen at the present one finds the new one there after its turn. `name` is for `outlast`.
 */
export function useShownPeriod(name: string, present: () => string) {
  const chosen = outlast(name, () => ref(''))
  return computed({
    get: () => chosen.value || present(),
    set: (period) => (chosen.value = period === present() ? '' : period),
  })
}
