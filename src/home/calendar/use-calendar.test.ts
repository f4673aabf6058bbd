/*
 * Runs useCalendar against mocked month bills and budgets, with the clock standing shortly after
 * midnight on 31 January 2027. The tests open the calendar inside an effect scope, drive it
 * through its own methods or through mouse events on a mounted grid, and read its refs. The
 * calendar's state is kept under a name beyond a single opening, so the teardown has to forget it
 * as well as stop the scope.
 */
import { Failure } from '@/base/failure'
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { groupEntriesByDay } from '@/ledger/day-groups'
import type { EntryType, MonthView, TransactionRow } from '@/ledger/types'
import { fetchBudgetSummary, getLocalBudgetSummary } from '@/link/budgets/budgets'
import { buildMonthBill, loadMonthBill } from '@/link/records/month-views'
import { later } from '@/link/test-household'
import { tellChange } from '@/storage/live'
import { forget } from '@/ui/outlast'
import CalendarGrid from './CalendarGrid.vue'
import { useCalendar } from './use-calendar'

vi.mock('@/link/records/month-views', () => ({ buildMonthBill: vi.fn(), loadMonthBill: vi.fn() }))
vi.mock('@/link/budgets/budgets', () => ({
  getLocalBudgetSummary: vi.fn(),
  fetchBudgetSummary: vi.fn(),
}))

let scope: EffectScope

beforeEach(() => {
  // Only Date is faked, so the setTimeout in settle still fires. Starting on the 31st makes a move
  // to February shorten the day.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 0, 31, 0, 5) })
  scope = effectScope()
  vi.mocked(buildMonthBill).mockImplementation((period) => month(period!))
  vi.mocked(loadMonthBill).mockImplementation(async (period) => month(period!))
  // Like a device without a network. bringMonth gathers both loads with allSettled, so this
  // rejection disturbs no test.
  vi.mocked(fetchBudgetSummary).mockRejectedValue(new Failure('离线模式'))
})
afterEach(() => {
  scope.stop()
  // Otherwise the next test would begin with the day and month selected here.
  forget('calendar')
  vi.useRealTimers()
})

const open = () => scope.run(useCalendar)!

/**
 * The id is built from date and amount, so two records of one day need different amounts to stay
 * distinct.
 */
const record = (trans_date: string, amount: number, type: EntryType = 'EXPENSE'): TransactionRow => ({
  id: `${trans_date} ${amount}`,
  book_id: 'home',
  type,
  amount,
  trans_date,
})

/**
 * The month's totals stay zero, since the tests read only the sums that grouping gives each day.
 */
const month = (year_month: string, rows: TransactionRow[] = []): MonthView => ({
  year_month,
  total_income: 0,
  total_expense: 0,
  balance: 0,
  coverage: '',
  days: groupEntriesByDay(rows),
})

/**
 * A real timer fires after the promise callbacks already waiting, so watchers and settled loads
 * have run by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve))

// Weeks begin on Monday. 1 August 2027 is a Sunday, so six July days stand before it, and 6 + 31 =
// 37 cells need six rows.
test.each([
  ['begins on a Monday and has 28 days', '2027-02', 4, '2027-02-01'],
  ['begins on a Sunday', '2027-08', 6, '2027-07-26'],
  ['begins on a Friday', '2027-01', 5, '2026-12-28'],
])('a month that %s', (_, shown, weeks, first) => {
  const calendar = open()
  calendar.show(shown)
  expect([calendar.weeks.value.length, calendar.weeks.value[0]![0]!.date]).toEqual([weeks, first])
})

test('each day has exact sums of its own, and a transfer is neither earned nor spent', async () => {
  // As plain floating-point numbers, 0.1 + 0.2 would give 0.30000000000000004 and miss the
  // expected 0.3.
  const rows = [record('2027-01-05', 0.1), record('2027-01-05', 0.2), record('2027-01-06', 9, 'TRANSFER')]
  vi.mocked(buildMonthBill).mockReturnValue(month('2027-01', rows))
  vi.mocked(loadMonthBill).mockRejectedValue(new Failure('账号或账本已切换，取消旧月度响应'))
  const calendar = open()
  await settle()
  const cells = calendar.weeks.value.flat().filter(({ records }) => records)
  expect(cells.map(({ date, records }) => [date, records!.total_expense, records!.total_income])).toEqual([
    ['2027-01-05', 0.3, 0],
    ['2027-01-06', 0, 0],
  ])
})

test('a late answer never shows in another month', async () => {
  const january = later<MonthView>()
  // Holds back only the first load, the one for January that opening starts at once. February gets
  // the usual empty month.
  vi.mocked(loadMonthBill).mockReturnValueOnce(january.promise)
  const calendar = open()
  calendar.move(true)
  january.settle(month('2027-01', [record('2027-01-05', 8)]))
  await settle()
  expect(calendar.selected.value).toBe('2027-02-28')
  expect(calendar.weeks.value.flat().some(({ records }) => records)).toBe(false)
})

test('week by week the selected day moves on and brings its month', async () => {
  const calendar = open()
  calendar.select('2027-05-28')
  calendar.follow('week')
  // The grid of May 2027 starts on 26 April, so the 28th stands in its fifth row, index 4.
  expect(calendar.selectedWeek.value).toBe(4)
  calendar.follow('next')
  expect([calendar.selected.value, calendar.month.value]).toEqual(['2027-06-04', '2027-06'])
  await settle()
  expect(loadMonthBill).toHaveBeenLastCalledWith('2027-06')
  calendar.selectToday()
  expect(calendar.weeks.value.flat().find(({ isToday }) => isToday)?.date).toBe('2027-01-31')
})

test.each([
  ['today', '2027-01-31', '2027-02-01'],
  ['another day', '2027-01-13', '2027-01-13'],
])('over midnight a calendar on %s goes from %s to %s', async (_, chosen, shown) => {
  const calendar = open()
  calendar.select(chosen)
  vi.setSystemTime(new Date(2027, 1, 1, 0, 5))
  // Date is not reactive, so the new day must be announced. 31 January equals the former today and
  // moves along, while 13 January stays.
  tellChange()
  await settle()
  expect([calendar.selected.value, calendar.month.value]).toEqual([shown, shown.slice(0, 7)])
})

test('whoever drags the calendar by one of its days does not choose that day', () => {
  const calendar = open()
  const grid = mount(CalendarGrid, { props: { calendar } })
  // What happens in the very moment of drawing reaches nobody.
  vi.setSystemTime(new Date(2027, 0, 31, 0, 6))
  const day = grid.get('[aria-label="2027-01-13"]').element
  const mouse = (event: string, clientY: number) =>
    day.dispatchEvent(new MouseEvent(event, { clientY, detail: 1, bubbles: true }))
  // 50 upwards is beyond even the mouse's limit of 35 and means week. The click that ends the drag
  // must leave the selection alone.
  mouse('mousedown', 200)
  mouse('mouseup', 150)
  mouse('click', 150)
  expect([calendar.isWeek.value, calendar.selected.value]).toEqual([true, '2027-01-31'])

  // Without movement the same three events are a plain click, which must still choose the day
  // after an earlier drag.
  mouse('mousedown', 200)
  mouse('mouseup', 200)
  mouse('click', 200)
  expect(calendar.selected.value).toBe('2027-01-13')
})

test('the budget of a month is spread over its days', () => {
  // January has 31 days, so 3100 / 31 gives 100 a day.
  vi.mocked(getLocalBudgetSummary).mockReturnValue({ overall_total_budget: 3100 } as never)
  const calendar = open()
  expect(calendar.dailyBudget.value).toBe(100)
})
