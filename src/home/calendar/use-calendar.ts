import { computed, ref, watch } from 'vue'
import { daysInMonth, deviceDate } from '@/ledger/calendar'
import { addDays, dayIn, monthAfter, monthOf, readMonth } from '@/ledger/dates'
import type { DayGroup } from '@/ledger/types'
import { fetchBudgetSummary, getLocalBudgetSummary } from '@/link/budgets/budgets'
import { buildMonthBill, loadMonthBill } from '@/link/records/month-views'
import { live } from '@/storage/live'
import { calendarGrid, type CalendarDay } from '@/ui/calendar/calendar-grid'
import { outlast } from '@/ui/outlast'
import type { Swipe } from './calendar-moves'

const MONDAY = 1

export interface CalendarCell extends CalendarDay {
  isToday: boolean
  /** The day's records, when there are any. */
  records?: DayGroup
}

/** A month, or one week of it, with the sums of each day and the records of the selected one. */
export function useCalendar() {
  const { today, selected, month, isWeek } = outlast('calendar', beginToday)
  /** The grid slides in anew with each turn. */
  const turn = ref({ count: 0, forward: true })

  const bill = live(() => buildMonthBill(month.value))
  const days = computed(() => new Map(bill.value.days.map((day) => [day.date_str, day])))
  const dailyBudget = live(() => {
    const { year, month: number } = readMonth(month.value)
    const budget = getLocalBudgetSummary('MONTH', year, number)
    return (budget?.overall_total_budget ?? 0) / daysInMonth(year, number)
  })

  const weeks = computed(() => {
    const cells = calendarGrid(month.value, MONDAY, 4).map((day): CalendarCell => ({
      ...day,
      isToday: day.date === today.value,
      records: days.value.get(day.date),
    }))
    return Array.from({ length: cells.length / 7 }, (_, week) => cells.slice(week * 7, week * 7 + 7))
  })
  const selectedWeek = computed(() =>
    Math.max(
      0,
      weeks.value.findIndex((week) => week.some(({ date }) => date === selected.value)),
    ),
  )
  const selectedDay = computed(() => days.value.get(selected.value))

  function select(date: string) {
    selected.value = date
    if (monthOf(date) !== month.value) show(monthOf(date))
  }

  /** Shows another month and selects the same day in it. */
  function show(shown: string) {
    month.value = shown
    selected.value = dayIn(shown, Number(selected.value.slice(8)))
  }

  function move(forward: boolean) {
    turn.value = { count: turn.value.count + 1, forward }
    const step = forward ? 1 : -1
    if (isWeek.value) select(addDays(selected.value, 7 * step))
    else show(monthAfter(month.value, step))
  }

  function selectToday() {
    turn.value = { count: turn.value.count + 1, forward: true }
    selected.value = deviceDate()
    show(monthOf(selected.value))
  }

  function follow(swipe?: Swipe) {
    if (swipe === 'next' || swipe === 'previous') move(swipe === 'next')
    else if (swipe) isWeek.value = swipe === 'week'
  }

  /** What the server adds arrives in the ledger, and so in the readings above. From then on each sync brings it. */
  function bringMonth() {
    const { year, month: number } = readMonth(month.value)
    void Promise.allSettled([loadMonthBill(month.value), fetchBudgetSummary('MONTH', year, number)])
  }
  watch(month, bringMonth, { immediate: true })

  return {
    selected,
    month,
    isWeek,
    turn,
    weeks,
    selectedWeek,
    selectedDay,
    dailyBudget,
    select,
    show,
    move,
    selectToday,
    follow,
  }
}

/** Where the calendar is opened next time. Whoever had today selected finds the new day after midnight. */
function beginToday() {
  const today = live(() => deviceDate())
  const selected = ref(today.value)
  const month = ref(monthOf(today.value))
  watch(today, (day, former) => {
    if (selected.value !== former) return
    selected.value = day
    month.value = monthOf(day)
  })
  return { today, selected, month, isWeek: ref(false) }
}
