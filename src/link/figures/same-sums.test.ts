import { expect, test } from 'vitest'
import { csvRows } from '@/base/csv'
import { formatMinorUnits, toMinorUnits } from '@/ledger/money'
import { openDevice } from '../../../server/testing/device'
import { startHouseholdHere } from '../../../server/testing/household-here'
import { refreshBooks } from '../books/books'
import { buildMonthBill, getMonthlySummaries } from '../records/month-views'
import { searchTransactions } from '../records/search'
import { fetchStatement } from '../records/statement'
import { syncNow } from '../sync/sync-engine'
import { emptyDevice, signInHere } from '../test-household'
import { fetchAnalytics } from './analytics'
import {
  getFinancialProjection,
  getProjectedBudgets,
  refreshFinancialCheckpoint,
} from './financial-projection'

const household = await startHouseholdHere()

const MONTH = '2026-12'
const DAYS = { start_date: '2026-12-01', end_date: '2026-12-31' }

/** A book that a device has whole, with records at the edges of the month. */
async function openFullBook(currency: string) {
  const person = await household.register()
  const { body: book } = await person.post('/api/books', { name: '家', currency })
  const { event, record, transfer, push } = await openDevice(person, book.id, currency)
  const deleted = record({ trans_date: '2026-12-24' })
  const records = [
    record({ amount_minor: 461_829_812_207_594, trans_date: '2026-12-01', trans_time: '00:00:00' }),
    record({ amount_minor: 1, trans_date: '2026-12-31', trans_time: '23:59:59' }),
    record({ amount_minor: 80_005, trans_date: '2026-12-31', type: 'INCOME', notes: '退款' }),
    transfer({ amount_minor: 500, trans_date: '2026-12-31' }),
    record({ amount_minor: 30, trans_date: '2026-12-31', is_initial: 1 }),
    record({ amount_minor: 7000, trans_date: '2026-11-30', trans_time: '23:59:59' }),
    record({ amount_minor: 600, trans_date: '2027-01-01', trans_time: '00:00:00' }),
  ]
  await push(...[...records, deleted].map((row) => event('transaction', 'CREATE', row)))
  await push(event('transaction', 'DELETE', deleted))

  emptyDevice()
  await signInHere({ userId: person.user.id, token: person.token, bookId: book.id })
  await refreshBooks()
  expect(await syncNow()).toBe(true)
  await refreshFinancialCheckpoint()
  return async (path: string) => (await person.get(`${path}&book_id=${book.id}`)).body
}

async function readStatement(type: string, currency: string): Promise<number> {
  const rows = [...csvRows((await fetchStatement(DAYS)).csv)].filter(({ cells }) => cells[1] === type)
  const sum = rows.reduce((total, { cells }) => total + toMinorUnits(cells[3], currency), 0)
  return Number(formatMinorUnits(sum, currency))
}

test.each(['CNY', 'JPY', 'KWD'])('a month in %s comes to the same wherever it stands', async (currency) => {
  const ask = await openFullBook(currency)
  const home = buildMonthBill(MONTH)
  const bill = getMonthlySummaries().find(({ year_month }) => year_month === MONTH)
  const projected = getFinancialProjection().value?.months[MONTH]
  const found = await searchTransactions({ ...DAYS, source: 'local' })
  const foundByServer = await searchTransactions({ ...DAYS, source: 'cloud' })

  const spent = {
    home: home.total_expense,
    bill: bill?.month_expense,
    projected: projected?.expense,
    found: Number(found.total_expense),
    foundByServer: Number(foundByServer.total_expense),
    chart: (await fetchAnalytics('EXPENSE', 'month', '2026-12-24')).total_amount,
    statement: await readStatement('支出', currency),
    budget: getProjectedBudgets('MONTH', 2026, 12)?.overall_spent,
    budgetOfServer: (await ask('/api/budgets/summary?period_type=MONTH&year=2026&month=12')).overall_spent,
  }
  const earned = {
    home: home.total_income,
    bill: bill?.month_income,
    projected: projected?.income,
    found: Number(found.total_income),
    foundByServer: Number(foundByServer.total_income),
    chart: (await fetchAnalytics('INCOME', 'month', '2026-12-24')).total_amount,
    statement: await readStatement('收入', currency),
  }
  const everywhere = (places: object, minor: number) =>
    Object.fromEntries(Object.keys(places).map((place) => [place, Number(formatMinorUnits(minor, currency))]))
  expect(spent).toEqual(everywhere(spent, 461_829_812_207_595))
  expect(earned).toEqual(everywhere(earned, 80_005))
})
