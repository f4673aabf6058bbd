import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import { setActiveBook } from '@/storage/active-book'
import { answerRequests, emptyDevice, signInHere } from '../test-household'
import { createTransaction } from '../records/entries'
import { refreshWeather } from '../weather/weather'
import { guessCategoryEmoji } from './category-emoji'
import { budgetFigures, feedWidgetSnapshot } from './widget-figures'
import { saveWidgetSnapshot, type WidgetSnapshot } from './widget-snapshot'

/**
 * The offset is written out, so the moment does not depend on the time zone of the machine.
 */
const at = (time: string) => vi.setSystemTime(new Date(`${time}+08:00`))
/**
 * An expense unless `more` says otherwise, since it is spread last.
 */
const record = (amount: number, category_name: string, trans_date: string, more = {}) =>
  createTransaction({ type: 'EXPENSE', amount, trans_date, category_name, ...more })

let told: WidgetSnapshot[]

beforeEach(async () => {
  // Only Date is faked. Timers keep running, so database work and promises that wait for one can
  // still finish.
  vi.useFakeTimers({ toFake: ['Date'] })
  at('2026-05-05T10:00:00')
  told = []
  window.AndroidBridge = { updateWidgetData: (snapshot) => told.push(JSON.parse(snapshot)) }
  emptyDevice()
  // With no answers given, each request gets a 404 until a test sets its own.
  answerRequests({})
  await signInHere()
})
afterEach(() => {
  vi.useRealTimers()
  delete window.AndroidBridge
})

test('the widgets get the figures of the month', async () => {
  await record(1000, '外卖', '2026-05-01')
  await record(234.5, '外卖', '2026-05-05')
  await record(65.5, '打车', '2026-05-05')
  for (const [name, amount] of Object.entries({ a: 3, b: 2, c: 1 })) await record(amount, name, '2026-05-02')
  // Belongs to April, so it must appear neither in the sums nor in the count. May has 1,000 +
  // 234.5 + 65.5 + 3 + 2 + 1 = 1,306 in expenses, and 500 of income leaves -806.
  await record(99, '外卖', '2026-04-30')
  await record(500, '工资', '2026-05-03', { type: 'INCOME' })
  feedWidgetSnapshot()
  // Seven records of May and one of April were made, yet the shell was told once: creating a
  // record does not feed the widgets by itself.
  expect(told).toHaveLength(1)
  expect(told[0]).toMatchObject({
    month_key: '2026-05',
    date_key: '2026-05-05',
    month_income: '¥ 500.00',
    month_expense: '¥ 1,306.00',
    month_expense_val: 1306,
    month_balance: '-¥ 806.00',
    month_tx_count: '7笔流水',
    today_expense: '¥ 300.00',
    budget_label: '5月暂无预算',
    weather_temp: '',
    server_base_url: location.origin,
    updated_at: '2026-05-05T10:00:00+08:00',
  })
  // The category c comes fifth and drops out. Of 1,306, a has 0.23 percent and b 0.15, and both
  // round to 0.2.
  expect(told[0]!.top_categories.map(({ name, icon, percentage }) => [name, icon, percentage])).toEqual([
    ['外卖', '外卖', '94.5%'],
    ['打车', '打车', '5.0%'],
    ['a', '🛍️', '0.2%'],
    ['b', '🛍️', '0.2%'],
  ])
})

test('amounts are written in the currency of the book', async () => {
  // The key names both user and book, so the currency holds for this pair. The dinar has three
  // decimals, hence 1.250.
  localStorage.setItem('cq_book_currency:u:user-1:b:book-1', 'KWD')
  await record(1.25, '外卖', '2026-05-05')
  feedWidgetSnapshot()
  expect(told[0]).toMatchObject({ today_expense: 'KWD 1.250', month_balance: '-KWD 1.250' })
})

const MONTH = { month_expense: '¥ 9.00', total_budget: '¥ 90.00', budget_label: '12月总预算进度' }
const NO_MONTH = { month_expense: '¥ 0.00', total_budget: '未设置预算', budget_label: '1月暂无预算' }

// The last case has the same month number as the saved figures but another year, so a comparison
// of months without their years would fail it.
test.each([
  ['until the end of the day', '2026-12-30T23:59:59', { today_expense: '¥ 5.00', ...MONTH }],
  ['with a new day', '2026-12-31T00:00:00', { today_expense: '¥ 0.00', ...MONTH }],
  ['with a new year', '2027-01-01T00:00:00', { today_expense: '¥ 0.00', ...NO_MONTH }],
  ['a year later', '2027-12-30T10:00:00', { ...NO_MONTH, budget_label: '12月暂无预算' }],
])('%s the widgets show what is true, whatever is saved', (_when, time, shown) => {
  at('2026-12-30T10:00:00')
  saveWidgetSnapshot({ ...MONTH, today_expense: '¥ 5.00', weather_temp: '晴' })
  at(time)
  // Only the air is saved at the later time, so whatever else appears comes from the stored
  // snapshot or its reset.
  expect(saveWidgetSnapshot({ weather_air: '优' })).toMatchObject({
    ...shown,
    weather_temp: '晴',
    weather_air: '优',
  })
})

test('nobody sees the figures of another book or person', async () => {
  // The empty list of templates serves as a mark. It survives the change of book, while the second
  // user gets the three defaults and so does not read the first user's snapshot.
  saveWidgetSnapshot({ ...MONTH, templates: [] })
  setActiveBook('book-2')
  expect(saveWidgetSnapshot()).toMatchObject({ month_expense: '¥ 0.00', templates: [] })
  await signInHere({ userId: 'user-2', token: 'token-2' })
  expect(saveWidgetSnapshot()).toMatchObject({ month_expense: '¥ 0.00', templates: [{}, {}, {}] })
})

/**
 * A locally counted budget of the month in which the clock stands. The cast is needed because many
 * fields of a real summary are left out.
 */
const summary = (more: object) =>
  ({
    currency: 'CNY',
    period_type: 'MONTH',
    year: 2026,
    month: 5,
    coverage: { source: 'local' },
    overall_total_budget: 1000,
    overall_remaining: 505,
    overall_percent: 49.5,
    burn_rate: { daily_recommended: 19.42 },
    ...more,
  }) as unknown as BudgetSummary

// 49.5 percent rounds up to 50, and 123.4 is cut to 100. Without a budget, the -505 and the 100
// percent of the summary are ignored in favour of zeros.
test.each<[string, object, object]>([
  [
    'of now',
    {},
    {
      budget_remaining: '¥ 505.00',
      budget_remaining_val: 505,
      budget_progress: 50,
      budget_label: '5月总预算进度',
      total_budget: '¥ 1,000.00',
      daily_avg_budget: '日均可用 ¥ 19.42',
    },
  ],
  ['that is overspent', { overall_percent: 123.4 }, { budget_progress: 100 }],
  [
    'that nobody has set',
    { overall_total_budget: 0, overall_remaining: -505, overall_percent: 100 },
    {
      budget_remaining: '¥ 0.00',
      budget_remaining_val: 0,
      budget_progress: 0,
      total_budget: '未设置预算',
      daily_avg_budget: '日均额度暂不可用',
    },
  ],
])('a budget %s is shown', (_which, more, shown) => {
  expect(budgetFigures(summary(more))).toMatchObject(shown)
})

test.each([
  ['of the server', { coverage: { source: 'snapshot' } }],
  ['of a year', { period_type: 'YEAR', month: null }],
  ['of another month', { month: 4 }],
])('a budget %s changes nothing', (_which, more) => {
  // Empty rather than zero: zeros would overwrite the stored budget when spread into the snapshot.
  expect(budgetFigures(summary(more))).toEqual({})
})

// Words match anywhere in the text, and the first row wins: "business" contains "bus" and "fund"
// contains "fun". "education" contains "cat" as well, but the row of books comes before that of
// pets. 美团外卖 is long enough to be looked up, while 外卖 stands for itself.
test.each([
  ['transport', '🚇'],
  ['business', '🚇'],
  ['fund', '🎮'],
  ['education', '📚'],
  ['美团外卖', '🍜'],
  ['外卖', '外卖'],
  ['☕', '☕'],
  [' ', '🛍️'],
  ['x', '🛍️'],
])('the category %j is drawn as %s', (category, emoji) => expect(guessCategoryEmoji(category)).toBe(emoji))

test('the weather is asked for again when it is old, when someone insists, or when none came', async () => {
  // Has no icon, so the snapshot must fall back to ⛅.
  const weather = { success: true, weather_temp: '20°C 多云', city: '成都市' }
  const answers: Record<string, object> = { 'GET /api/v1/weather/current': { success: false } }
  const sent = answerRequests(answers)
  expect(await refreshWeather()).toBe(false)
  // The failed attempt noted no time, so the next call goes out without force.
  answers['GET /api/v1/weather/current'] = weather
  expect(await refreshWeather()).toBe(true)
  expect(told.at(-1)).toMatchObject({ weather_temp: '20°C 多云', weather_icon: '⛅', weather_city: '成都市' })
  expect(await refreshWeather()).toBe(false)
  // The failure and the first success; the call in between the quarter hour sent nothing.
  expect(sent).toHaveLength(2)
  expect(await refreshWeather(true)).toBe(true)
  expect(sent[2]!.query).toEqual({ city: '成都市', district: '龙泉驿区', force_refresh: 'true' })
  // Exactly 15 minutes after the last success, the first moment at which the weather is no longer
  // fresh.
  at('2026-05-05T10:15:00')
  expect(await refreshWeather()).toBe(true)
})
