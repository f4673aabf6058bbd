import { live, tellChange } from '@/storage/live'

/** Whether the home page leads to the calendar. */
export const CALENDAR_ENTRY = 'cq_setting_calendar_entry'
/** Whether days show what was earned and spent on them. */
export const DAILY_AMOUNT = 'cq_setting_daily_amount'
/** Whether the home page names the book and leads to the others. */
export const BOOK_ENTRY = 'cq_setting_book_entry'

/** These are off until somebody switches them on; the others are on. */
const OFF_AT_FIRST = [BOOK_ENTRY]

export const isSwitchedOn = (key: string) =>
  (localStorage.getItem(key) ?? (OFF_AT_FIRST.includes(key) ? '0' : '1')) === '1'

/** A switch that belongs to this device: all who show it follow. */
export function useStoredSwitch(key: string) {
  const on = live(() => isSwitchedOn(key))

  function toggle() {
    localStorage.setItem(key, on.value ? '0' : '1')
    tellChange()
  }

  return { on, toggle }
}
