import { shallowRef, watch, type Ref } from 'vue'
import { usePrivacy } from './use-privacy'

/**
 * The last answer, until there is a newer one: rows that stay while the next page is on its way. What the operator has
 * unlocked or locked ends it at once.
 */
export function useLasting<T>(answer: Readonly<Ref<T | undefined>>) {
  const { privilege } = usePrivacy()
  const last = shallowRef(answer.value)
  watch(answer, (told) => {
    if (told) last.value = told
  })
  watch(privilege, () => (last.value = undefined))
  return last
}
