import { ref, watch } from 'vue'

/**
 * The month or year that a screen shows, as `present` names it. A chosen one stays; who left the screen at the present one
 * finds the new one there after its turn.
 */
export function useShownPeriod(present: () => string, isOpen: () => boolean) {
  const period = ref(present())
  let known = period.value
  watch(isOpen, () => {
    if (period.value === known) period.value = present()
    known = present()
  })
  return period
}
