import { ref } from 'vue'
import { announce } from '@/platform/events'
import { remember } from '@/platform/remember'

const STORAGE_KEY = 'cq_include_receivables_in_total'

/** Whether money lent to others counts among the assets: one switch for the whole device. */
export function useReceivables() {
  const included = ref(localStorage.getItem(STORAGE_KEY) !== 'false')

  function toggle() {
    included.value = remember(STORAGE_KEY, !included.value)
    announce('cq:receivables-toggle-changed', included.value)
  }

  return { included, toggle }
}
