import { shallowRef, toValue, type MaybeRefOrGetter } from 'vue'
import { recall, remember } from '@/platform/remember'

interface Ways {
  /** How it stands until somebody touches it. */
  atFirst?: MaybeRefOrGetter<boolean>
  /** It is stored as `true` or `false`; the others as `1` or `0`. */
  inWords?: boolean
}

export type StoredSwitch = ReturnType<typeof storedSwitch>

const changes = shallowRef(0)

/** A switch that belongs to this device. Whatever shows `isOn()` follows it. */
export function storedSwitch(key: MaybeRefOrGetter<string>, { atFirst = true, inWords = false }: Ways = {}) {
  function isOn() {
    void changes.value
    const stored = recall(toValue(key))
    return stored === null ? toValue(atFirst) : stored === (inWords ? 'true' : '1')
  }

  function turn(on: boolean) {
    remember(toValue(key), inWords ? on : Number(on))
    changes.value++
  }

  return { isOn, turn, toggle: () => turn(!isOn()) }
}

/** Whether the home page leads to the calendar. */
export const calendarEntry = storedSwitch('cq_setting_calendar_entry')
/** Whether days show what was earned and spent on them. */
export const dailyAmount = storedSwitch('cq_setting_daily_amount')
/** Whether the home page names the book and leads to the others. */
export const bookEntry = storedSwitch('cq_setting_book_entry', { atFirst: false })
/** Whether the login leads to the packages that were exported or kept here. */
export const offlineRecoveryEntry = storedSwitch('cq_show_offline_recovery', { atFirst: false })
