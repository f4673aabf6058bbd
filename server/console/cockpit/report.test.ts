/*
 * Holds the cockpit against two yardsticks: the charts of a single book, which have to give the
 * same sums, and a few records that can be added up by hand. The first test fills a book with 600
 * generated lines and compares each time range in three currencies. The second spreads four
 * records over the books of two people and checks scope, figures, refusal and what is left while
 * locked. The date stands still, since both sides reckon from today.
 */
import { expect, test, vi } from 'vitest'
import { finishNow } from '@/base/slices'
import { addDays } from '@/ledger/dates'
import { formatMinorUnits } from '@/ledger/money'
import type { CockpitQuestion } from '@/protocol/console/cockpit'
import { periodAround, periodBetween, type ChartPeriod } from '../../analytics/period'
import { readReport } from '../../analytics/report'
import { listMemberships } from '../../books/books'
import { createBook } from '../../books/new-book'
import type { Database } from '../../database/database'
import { openJournal } from '../../journal/journal'
import { addUser } from '../../people/users'
import { bookRecords } from '../../records/book-records'
import { bookWith, type Line } from '../../testing/book-with'
import { readCockpit } from './report'

const TODAY = '2026-05-20'
// Only Date is faked, so timers still run. Noon at +08:00 is 04:00 UTC, which is the same day in
// both zones.
vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${TODAY}T12:00:00+08:00`) })

const ask = (database: Database, question: Partial<CockpitQuestion> = {}) =>
  finishNow(readCockpit(database, { time_range: 'month', ...question }, true))

/** More than a year, with amounts that no sum of decimals would hit, and with all that no chart counts. */
const linesIn = (currency: string) =>
  Array.from({ length: 600 }, (_, index): Line => {
    // Index 1 gives 7,920 minor units: 79.20 in CNY, 7920 in JPY, 7.920 in KWD.
    const amount = formatMinorUnits(1 + ((index * 7919) % 250_001), currency)
    const more: Line[4][] = [
      {},
      { trans_time: '03:30' },
      { trans_time: '19:05:10' },
      { account_id: null },
      { is_initial: 1 },
      { type: 'TRANSFER', business_kind: 'TRANSFER_OUT' },
    ]
    const category = ['餐饮', '交通', '购物', ''][index % 4]!
    // 37 and 460 share no factor, so the first 460 lines fall on as many different days, some of
    // them after today. Each seventh line gets a plus, the sign of income.
    return [
      addDays('2025-03-01', (index * 37) % 460),
      category,
      index % 7 ? amount : `+${amount}`,
      '',
      more[index % 6],
    ]
  })

// Two, no and three decimals, so that a wrong exponent shows.
test.each(['CNY', 'JPY', 'KWD'])(
  'in %s the cockpit tells what the charts of the book tell',
  async (currency) => {
    const { database, book } = bookWith(currency, linesIn(currency))
    const chart = (type: 'EXPENSE' | 'INCOME', period: ChartPeriod) =>
      readReport(database, book, type, period, TODAY)

    const periods = {
      today: periodAround('day', TODAY),
      week: periodAround('week', TODAY),
      month: periodAround('month', TODAY),
      quarter: periodBetween('2026-04-01', '2026-06-30'),
      year: periodAround('year', TODAY),
      all: periodBetween('2025-01-01', '2026-12-31'),
    }
    for (const time_range of Object.keys(periods) as (keyof typeof periods)[]) {
      const spent = await chart('EXPENSE', periods[time_range])
      const earned = await chart('INCOME', periods[time_range])
      const { metrics, category_breakdown } = ask(database, { time_range })
      expect([metrics.total_expense, metrics.total_income], time_range).toEqual([
        spent.total_amount,
        earned.total_amount,
      ])
      // There are four category names at most, so the cockpit's limit of six cuts nothing off the
      // ranking.
      expect(category_breakdown!.map(({ name, amount, percentage }) => [name, amount, percentage])).toEqual(
        spent.ranking.map((share) => [share.category_name, share.total_amount, share.percentage]),
      )
    }

    // Of these, asking for today narrows only the hours; the daily average, the months and the
    // heatmap come from the sums of the last year, whatever the range.
    const { metrics, monthly_trend, heatmap_365, hourly_distribution } = ask(database, {
      time_range: 'today',
    })
    const [month, year] = [await chart('EXPENSE', periods.month), await chart('EXPENSE', periods.year)]
    expect(metrics.daily_expense_avg).toBe(month.avg_amount)
    // Without its first entry the trend has to be January to May, the first five of the year's
    // chart.
    expect(monthly_trend!.slice(1).map(({ expense }) => expense)).toEqual(
      year.trend.slice(0, 5).map(({ amount }) => amount),
    )
    const [spent, earned] = [await chart('EXPENSE', periods.today), await chart('INCOME', periods.today)]
    // A difference of decimals is not exact; three digits allow less than 0.0005, under the
    // smallest KWD amount.
    expect(heatmap_365![TODAY]!.n).toBeCloseTo(earned.total_amount - spent.total_amount, 3)
    expect(hourly_distribution!.map(({ amount }) => amount)).toEqual(
      spent.trend.map(({ amount }, hour) => expect.closeTo(amount + earned.trend[hour]!.amount, 3)),
    )
  },
)

test('all books are told together, each currency by itself, and one book alone', () => {
  const { database, book } = bookWith('CNY', [
    [TODAY, '餐饮', '100.10', '', { trans_time: '01:00' }],
    [TODAY, '工资', '+1500', '', { trans_time: '02:10' }],
    ['2026-05-01', '餐饮', '1200', 'a dinner'],
  ])
  const aunt = addUser(database, { phone: '13900000002', password: '' })
  for (const currency of ['CNY', 'JPY']) createBook(database, aunt.id, { name: '我的账本', currency })
  const [yuan, yen] = listMemberships(database, aunt.id).sort((a, b) => (a.currency < b.currency ? -1 : 1))
  const [category] = openJournal(database, yuan!).listLive('category')
  const [account] = openJournal(database, yuan!).listLive('account')
  const spent = { type: 'EXPENSE' as const, trans_date: TODAY, amount: '99.90', amount_minor: 9990 }
  bookRecords(database, yuan!, [
    { ...spent, currency: 'CNY', category_id: category!.id, account_id: account!.id },
  ])

  const all = ask(database)
  expect(all.available_currencies).toEqual(['CNY', 'JPY'])
  // Income is 1500, spending 100.10 + 1200 + 99.90 = 1400 in three records: 1500 / 1400 is cut to
  // 1.07, 1400 / 3 gives 466.67, and 1400 over the 20 days so far gives 70. The empty JPY book is
  // in total_books but not in active_books.
  expect(all.metrics).toMatchObject({
    is_masked: false,
    net_pool: 100,
    coverage_ratio: 1.07,
    total_expense: 1400,
    atv: 466.67,
    daily_expense_avg: 70,
    high_value_tx_count: 2,
    total_transactions: 4,
    active_books: 2,
    total_books: 3,
    total_users: 2,
  })
  // 100 kept of 1500 is 6.67 percent, rounded to 6.7.
  expect(all.liquidity_health).toMatchObject({ coverage_status: 'ADEQUATE', savings_rate: 6.7 })
  expect(all.category_breakdown).toEqual([{ name: '餐饮', count: 3, amount: 1400, percentage: 100 }])
  // Accounts of one name stay apart by book. The balance counts income too: 1500 - 1300.10 =
  // 199.90.
  expect(all.channel_breakdown).toMatchObject([
    { name: account!.name, book_name: '尾号0000的账本', owner_masked: '尾号0000', count: 2, balance: 199.9 },
    { name: account!.name, book_name: '尾号0002的账本', count: 1, percentage: 7.1, balance: -99.9 },
  ])
  expect(all.recent_events!.map(({ time, amount, is_high_value }) => [time, amount, is_high_value])).toEqual([
    [`${TODAY} 02:10`, 1500, true],
    [`${TODAY} 01:00`, 100.1, false],
    [TODAY, 99.9, false],
    ['2026-05-01', 1200, true],
  ])

  const empty = { total_expense: 0, coverage_ratio: 1, total_transactions: 0, active_books: 0 }
  // Books are counted in whatever currency, so active_books stays 2 although the JPY sums are
  // empty.
  expect(ask(database, { currency: 'JPY' })).toMatchObject({
    report_currency: 'JPY',
    metrics: { ...empty, active_books: 2 },
  })
  // A chosen book outweighs the asked currency, which is not found in its scope.
  expect(ask(database, { book_id: yen!.id, currency: 'CNY' })).toMatchObject({
    report_currency: 'JPY',
    metrics: { ...empty, total_books: 1, total_users: 1 },
  })
  expect(ask(database, { book_id: book.id }).metrics.total_expense).toBe(1300.1)
  const locked = finishNow(readCockpit(database, { time_range: 'month' }, false))
  expect(Object.keys(locked)).toEqual(['report_currency', 'available_currencies', 'metrics'])
  // The eight are all that figuresOf returns; the counts beside them stay readable.
  expect(Object.values(locked.metrics).filter((figure) => figure === '¥ ····')).toHaveLength(8)

  expect(() => ask(database, { book_id: 'gone' })).toThrow('没有找到这个账本')
})
