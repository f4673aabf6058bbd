import { formatLocalDate } from '@/ledger/calendar'
import { getUserKey } from '@/platform/app-storage'

const LAST_PUNCH = 'cq_last_punch_date'

const markOf = (userId: string) => `${LAST_PUNCH}_${userId}`

/** Notes the day of the last check-in. When there was none today, only a note that says so goes. */
export function markCheckIn(isDone: boolean, userId = getUserKey()) {
  const today = formatLocalDate()
  try {
    for (const key of [LAST_PUNCH, markOf(userId)]) {
      if (isDone) localStorage.setItem(key, today)
      else if (localStorage.getItem(key) === today) localStorage.removeItem(key)
    }
  } catch {
    // The next answer will do as well.
  }
}

export const isCheckInMarked = (userId: string) => localStorage.getItem(markOf(userId)) === formatLocalDate()
