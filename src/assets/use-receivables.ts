import { computed } from 'vue'
import { announce } from '@/platform/events'
import { storedSwitch } from '@/ui/stored-switch'

const receivables = storedSwitch('cq_include_receivables_in_total', { inWords: true })

/** Whether money lent to others counts among the assets: one switch for the whole device. */
export function useReceivables() {
  const included = computed(receivables.isOn)

  function toggle() {
    receivables.toggle()
    announce('cq:receivables-toggle-changed', included.value)
  }

  return { included, toggle }
}
