import { onBeforeUnmount, ref } from 'vue'
import { announce, listen } from '@/platform/events'

const STORAGE_KEY = 'cq_hide_amount'
const CHANGED = 'hide-amount-changed'

const isStored = () => localStorage.getItem(STORAGE_KEY) === '1'
const isAskedByAddress = () => new URLSearchParams(location.search).get('hide_amount') === '1'

/** Whether totals are hidden from other eyes: one switch for the whole device. */
export function useHiddenAmounts() {
  const hidden = ref(isAskedByAddress() || isStored())

  function toggle() {
    localStorage.setItem(STORAGE_KEY, hidden.value ? '0' : '1')
    announce(CHANGED)
  }

  onBeforeUnmount(listen(CHANGED, () => (hidden.value = isStored())))

  return { hidden, toggle }
}
