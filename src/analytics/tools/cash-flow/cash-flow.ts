/*
 * Projects a cash balance month by month from a typed scenario. The scenario is checked and its
 * amounts are read into bigint cents before the first month is reckoned; one-off events are summed
 * by month, and each month's closing balance is the next one's opening. Amounts become text again
 * only in the rows and the summary. Input that cannot be used throws a Failure, so there is no
 * partial projection.
 */
import { formatCents, parseCents, roundDivide } from '@/ledger/cents'
import { monthText } from '@/ledger/dates'
import { Failure } from '@/base/failure'

export interface CashFlowEvent {
  /** `YYYY-MM` */
  month: string
  amount: string
  type: 'EXPENSE' | 'INCOME'
  label: string
}

/** Amounts stand as they were typed. Growth is in hundredths of a percent. */
export interface CashFlowScenario {
  startMonth: string
  months: number
  initialBalance: string
  monthlyIncome: string
  monthlyExpense: string
  yearlyIncomeGrowthBp: number
  yearlyExpenseGrowthBp: number
  reserve: string
  events: CashFlowEvent[]
}

export interface CashFlowRow {
  month: string
  opening: string
  income: string
  expense: string
  closing: string
  belowReserve: boolean
}

export interface CashFlowProjection {
  version: 'deterministic-v1'
  scenario: CashFlowScenario
  rows: CashFlowRow[]
  minimumBalance: string
  finalBalance: string
  firstShortfall: string | null
}

const MOST_MONTHS = 600
const MOST_EVENTS = 200
/**
 * The whole, 100%, in hundredths of a percent: a growth of 5000 multiplies by 15000/10000.
 */
const WHOLE = 10_000

/** Reckons the cash of each month, exact to the cent. */
export function projectCashFlow(scenario: CashFlowScenario): CashFlowProjection {
  const { months } = scenario
  const start = readMonthIndex(scenario.startMonth)
  assertInRange(scenario)
  const reserve = parseCents(scenario.reserve)
  const extra = sumEvents(scenario.events, start, months)

  let balance = parseCents(scenario.initialBalance, true)
  let income = parseCents(scenario.monthlyIncome)
  let expense = parseCents(scenario.monthlyExpense)
  // Starts from the opening cash, so the minimum can lie below every closing balance when cash
  // only rises.
  let minimum = balance
  const rows: CashFlowRow[] = []
  for (let month = 0; month < months; month++) {
    // The first twelve months keep the typed amounts. Each later year grows from the already
    // rounded amount of the year before.
    if (month && month % 12 === 0) {
      income = grow(income, scenario.yearlyIncomeGrowthBp)
      expense = grow(expense, scenario.yearlyExpenseGrowthBp)
    }
    // Events count in their own month only and are not carried into the growing amounts.
    const [opening, earned, spent] = [
      balance,
      income + (extra.INCOME.get(start + month) ?? 0n),
      expense + (extra.EXPENSE.get(start + month) ?? 0n),
    ]
    balance += earned - spent
    if (balance < minimum) minimum = balance
    // Checked after each month, so a balance that would return into range later is refused too.
    if (balance > Number.MAX_SAFE_INTEGER || balance < -Number.MAX_SAFE_INTEGER) {
      throw new Failure('推演余额超过安全范围，请缩短期限或调整参数')
    }
    rows.push({
      month: monthLabel(start + month),
      opening: formatCents(opening),
      income: formatCents(earned),
      expense: formatCents(spent),
      closing: formatCents(balance),
      belowReserve: balance < reserve,
    })
  }
  // The scenario is cloned, so later changes to the caller's object do not reach the projection. A
  // balance equal to the reserve is no shortfall, and without any shortfall the month is null.
  return {
    version: 'deterministic-v1',
    scenario: structuredClone(scenario),
    rows,
    minimumBalance: formatCents(minimum),
    finalBalance: formatCents(balance),
    firstShortfall: rows.find(({ belowReserve }) => belowReserve)?.month ?? null,
  }
}

/** Reads a percentage as hundredths of a percent. */
export function parseGrowthPercent(text: string): number {
  const [, minus, whole, fraction = ''] = /^(-?)(\d+)(?:\.(\d{1,2}))?$/.exec(text) ?? []
  if (!whole) throw new Failure('增长率最多两位小数')
  // Padding makes tenths into hundredths: "3.5" gives 300 + 50 = 350, and "0.05" gives 5.
  const growth = Number(whole) * 100 + Number(fraction.padEnd(2, '0'))
  // Without the test for zero, "-0" would become negative zero.
  return minus && growth ? -growth : growth
}

function assertInRange({ months, events, ...growth }: CashFlowScenario) {
  if (!isWithin(months, 1, MOST_MONTHS)) throw new Failure('推演范围应为 1 至 600 个月')
  const growths = [growth.yearlyIncomeGrowthBp, growth.yearlyExpenseGrowthBp]
  // Nothing below -100% passes, so an amount can shrink to zero but never change its sign.
  if (!growths.every((each) => isWithin(each, -WHOLE, 10 * WHOLE))) {
    throw new Failure('年增长率应在 -100% 至 1000% 之间，最多两位小数')
  }
  if (events.length > MOST_EVENTS) throw new Failure('一次性收支最多 200 项')
}

function sumEvents(events: CashFlowEvent[], start: number, months: number) {
  const sums = { EXPENSE: new Map<number, bigint>(), INCOME: new Map<number, bigint>() }
  // All events are read first, so a malformed month or amount is reported before one that is out
  // of range.
  const read = events.map(({ month, amount, type }) => ({
    month: readMonthIndex(month),
    amount: parseCents(amount),
    type,
  }))
  for (const { month, amount, type } of read) {
    if (!isWithin(month, start, start + months - 1)) throw new Failure('一次性收支必须在推演月份范围内')
    // Several events of one type in the same month add up.
    sums[type].set(month, (sums[type].get(month) ?? 0n) + amount)
  }
  return sums
}

const grow = (amount: bigint, growth: number) => roundDivide(amount, BigInt(WHOLE + growth), BigInt(WHOLE))

const isWithin = (value: number, least: number, most: number) =>
  Number.isInteger(value) && value >= least && value <= most

/** Months are counted from the year 0. */
function readMonthIndex(text: string): number {
  const [, year, month] = /^(\d{4})-(0[1-9]|1[0-2])$/.exec(text) ?? []
  if (!year) throw new Failure('月份格式应为 YYYY-MM')
  // January counts as 0, so consecutive months differ by one across a new year: 2025-12 is 24311
  // and 2026-01 is 24312.
  return Number(year) * 12 + Number(month) - 1
}

const monthLabel = (index: number) => monthText(Math.floor(index / 12), (index % 12) + 1)
