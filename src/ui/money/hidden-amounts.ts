import { onBeforeUnmount, ref, watch } from 'vue'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { announce, listen } from '@/platform/events'
import { live } from '@/storage/live'
import { storedSwitch } from '../stored-switch'

const CHANGED = 'hide-amount-changed'

/** A device where nobody has chosen yet does as its user's others do. */
const { isOn, turn } = storedSwitch('cq_hide_amount', {
  atFirst: () => Boolean(getCachedPreferences().hide_amount),
})

const isAskedByAddress = () => new URLSearchParams(location.search).get('hide_amount') === '1'

/** Whether totals are hidden from other eyes: one switch for the whole device. */
export function useHiddenAmounts() {
  const hidden = ref(isAskedByAddress() || isOn())

  function toggle() {
    turn(!hidden.value)
    announce(CHANGED)
  }

  onBeforeUnmount(listen(CHANGED, () => (hidden.value = isOn())))
  watch(live(isOn), (stored) => (hidden.value = stored))

  return { hidden, toggle }
}
