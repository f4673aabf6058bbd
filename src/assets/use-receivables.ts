import { ref } from 'vue'
import { announce } from '@/platform/events'

const STORAGE_KEY = 'cq_include_receivables_in_total'

/** Whether money lent to others counts among the assets: one switch for the whole device. */
export function useReceivables() {
  const included = ref(localStorage.getItem(STORAGE_KEY) !== 'false')

  function toggle() {
    included.value = !included.value
    try {
      localStorage.setItem(STORAGE_KEY, String(included.value))
    } catch {
      // The choice holds until the page is closed.
    }
    announce('cq:receivables-toggle-changed', included.value)
  }

  return { included, toggle }
}
