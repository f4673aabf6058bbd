import { onBeforeUnmount, ref, watch } from 'vue'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { announce, listen } from '@/platform/events'
import { live } from '@/storage/live'

const STORAGE_KEY = 'cq_hide_amount'
const CHANGED = 'hide-amount-changed'

/** A device where nobody has chosen yet does as its user's others do. */
const isStored = () => {
  const own = localStorage.getItem(STORAGE_KEY)
  return own === null ? Boolean(getCachedPreferences().hide_amount) : own === '1'
}
const isAskedByAddress = () => new URLSearchParams(location.search).get('hide_amount') === '1'

/** Whether totals are hidden from other eyes: one switch for the whole device. */
export function useHiddenAmounts() {
  const hidden = ref(isAskedByAddress() || isStored())

  function toggle() {
    localStorage.setItem(STORAGE_KEY, hidden.value ? '0' : '1')
    announce(CHANGED)
  }

  onBeforeUnmount(listen(CHANGED, () => (hidden.value = isStored())))
  watch(live(isStored), (stored) => (hidden.value = stored))

  return { hidden, toggle }
}
