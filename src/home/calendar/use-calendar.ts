import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import { daysInMonth, deviceDate } from '@/ledger/calendar'
import { addDays, dayIn, monthAfter, monthOf, readMonth } from '@/ledger/dates'
import type { DayGroup, MonthView } from '@/ledger/types'
import { fetchBudgetSummary, getLocalBudgetSummary } from '@/link/budgets/budgets'
import { buildMonthBill, loadMonthBill } from '@/link/records/month-views'
import { listen } from '@/platform/events'
import { calendarGrid, type CalendarDay } from '@/ui/calendar/calendar-grid'
import type { Swipe } from './calendar-moves'

const MONDAY = 1

export interface CalendarCell extends CalendarDay {
  isToday: boolean
  /** The day's records, when there are any. */
  records?: DayGroup
}

/** A month, or one week of it, with the sums of each day and the records of the selected one. */
export function useCalendar(isOpen: () => boolean) {
  const selected = ref(deviceDate())
  const month = ref(monthOf(selected.value))
  const isWeek = ref(false)
  /** The grid slides in anew with each turn. */
  const turn = ref({ count: 0, forward: true })
  const days = shallowRef(new Map<string, DayGroup>())
  const dailyBudget = ref(0)

  const weeks = computed(() => {
    const today = deviceDate()
    const cells = calendarGrid(month.value, MONDAY, 4).map((day): CalendarCell => ({
      ...day,
      isToday: day.date === today,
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
    load()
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

  /** What the device knows shows at once, and what the server adds follows, if the month is still shown then. */
  function load() {
    void loadDays(month.value)
    void loadBudget(month.value)
  }

  async function loadDays(shown: string) {
    takeDays(buildMonthBill(shown))
    const answer = await loadMonthBill(shown).catch(() => undefined)
    if (answer && shown === month.value) takeDays(answer)
  }

  async function loadBudget(shown: string) {
    const { year, month: number } = readMonth(shown)
    takeBudget(getLocalBudgetSummary('MONTH', year, number))
    const answer = await fetchBudgetSummary('MONTH', year, number).catch(() => undefined)
    if (answer && shown === month.value) takeBudget(answer)
  }

  function takeDays(bill: MonthView) {
    days.value = new Map(bill.days.map((day) => [day.date_str, day]))
  }

  function takeBudget(budget?: BudgetSummary) {
    const { year, month: number } = readMonth(month.value)
    dailyBudget.value = (budget?.overall_total_budget ?? 0) / daysInMonth(year, number)
  }

  watch(isOpen, (opened) => opened && load(), { immediate: true })
  onScopeDispose(listen('sync:book_changed', () => isOpen() && load()))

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
