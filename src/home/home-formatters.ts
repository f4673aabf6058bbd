/*
 * Turns amounts and dates into the texts of the home page, finds who recorded an entry and decides
 * where a new month is announced. The formatters hold refs, not values, so each call sees the
 * current book, month and hidden state.
 */
import type { Ref } from 'vue'
import { weekdayName } from '@/ledger/calendar'
import { fullMonthName } from '@/ledger/date-names'
import { monthOf } from '@/ledger/dates'
import { moneyText, splitMoneyText } from '@/ledger/money-text'
import type { Book, DayGroup, MonthView } from '@/ledger/types'
import { storedUserId } from '@/platform/app-storage'
import { live } from '@/storage/live'
import type { LedgerHomeFormatters } from './ledger-home'

const HIDDEN = '***'

interface Shown {
  hidden: Readonly<Ref<boolean>>
  activeBook: Readonly<Ref<Book | undefined>>
  selectedYearMonth: Readonly<Ref<string>>
  summary: Readonly<Ref<MonthView | undefined>>
}

export function createHomeFormatters(shown: Shown): LedgerHomeFormatters {
  // The book itself changes with each record.
  const creators = live(() => shown.activeBook.value?.creators)

  function formatMoney(value?: number) {
    return shown.hidden.value ? HIDDEN : moneyText(value, shown.activeBook.value?.currency)
  }

  return {
    formatMoney,

    creatorOf(row) {
      // Until the server has said so, it is whoever holds this device.
      const id = row.creator_id ?? storedUserId()
      return creators.value?.find(({ creator_id }) => creator_id === id)
    },

    // Goes through formatMoney, so a hidden amount is split from the mask and never from the
    // number.
    splitMoneyParts: (value) => splitMoneyText(formatMoney(value)),

    formatDisplayDate(date) {
      // 2027-1-5 becomes 01月05日, and a text without month or day comes back unchanged.
      const [, month, day] = date.split('-')
      return month && day ? `${month.padStart(2, '0')}月${day.padStart(2, '0')}日` : date
    },

    formatWeekday: weekdayName,

    shouldShowMonthDivider(day: DayGroup, index: number) {
      // The first day is compared with the selected month, later ones with the day above. Under
      // 2027-01-02, a day 2026-12-30 gets a divider.
      const above = index ? shown.summary.value?.days[index - 1] : undefined
      const month = index ? above && monthOf(above.date_str) : shown.selectedYearMonth.value
      return month !== undefined && month !== monthOf(day.date_str)
    },

    getMonthDividerText: (date) => fullMonthName(monthOf(date)),
  }
}
