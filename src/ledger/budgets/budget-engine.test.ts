import { expect, test } from 'vitest'
import type {
  BudgetConfig,
  BudgetRow,
  FinancialCheckpoint,
  FinancialFact,
  ProjectionInputs,
  ProjectionIntent,
} from '../checkpoint'
import type { TransactionRow } from '../types'
import { buildBudgetEngineAsync, computeBudgetSummary, createBudgetEngine } from './budget-engine'

const nothing: ProjectionInputs = { intents: [], events: [], requiredSeq: 0 }

function fact(amount_minor: number, fields: Partial<FinancialFact> = {}): FinancialFact {
  const trans_date = '2024-06-01'
  return {
    id: `f${amount_minor}`,
    book_id: 'b1',
    currency: 'CNY',
    type: 'EXPENSE',
    amount_minor,
    trans_date,
    category_id: 'food',
    is_initial: 0,
    posting_effects: {},
    ...fields,
  }
}

function budget(amount_minor: number, fields: Partial<BudgetRow> = {}): BudgetRow {
  return {
    id: `budget-${amount_minor}`,
    book_id: 'b1',
    period_type: 'MONTH',
    year: 2024,
    month: 6,
    category_id: null,
    amount_minor,
    adjusted_minor: 0,
    ...fields,
  }
}

function checkpoint(
  rows: FinancialFact[],
  budgets: BudgetRow[] = [],
  config: Partial<BudgetConfig> = {},
  fields: Partial<FinancialCheckpoint> = {},
): FinancialCheckpoint {
  const categories = [
    { id: 'food', book_id: 'b1', name: '餐饮', type: 'EXPENSE', icon_key: 'food' },
    { id: 'bus', book_id: 'b1', name: '交通', type: 'EXPENSE', icon_key: 'transport' },
    { id: 'pay', book_id: 'b1', name: '工资', type: 'INCOME', icon_key: 'salary' },
  ] as BudgetConfig['categories']
  return {
    book_id: 'b1',
    snapshot_id: 's1',
    seq: 7,
    saved_at: 5,
    currency: 'CNY',
    accounts: [],
    rows,
    total: rows.length,
    budget_schema: 1,
    budget_config: { version: 1, categories, budgets, adjustments: [], ...config },
    ...fields,
  }
}

const noon = (day: string) => new Date(`${day}T04:00:00Z`)

/** June 2024 as seen on some day. */
const june = (base: FinancialCheckpoint, day = '2024-06-10', intents: ProjectionIntent[] = []) =>
  computeBudgetSummary(base, { ...nothing, intents }, 'MONTH', 2024, 6, noon(day))

test.each([
  [84_950, 85, 'WARNING'],
  [84_949, 84.9, 'HEALTHY'],
  [100_001, 100, 'OVERSPENT'],
])('spending %i of 100000 is %d %% and %s', (spent, percent, status) => {
  const budgets = [budget(100_000), budget(100_000, { id: 'food-budget', category_id: 'food' })]
  const summary = june(checkpoint([fact(spent)], budgets), '2024-07-01')
  expect([summary.overall_percent, summary.overall_is_overspent]).toEqual([percent, status === 'OVERSPENT'])
  expect(summary.category_status_map.food).toMatchObject({ percent, status })
})

test.each([
  ['2024-06-10', 1.5, 'WARNING'],
  ['2024-07-10', 0.5, 'HEALTHY'],
])('half of a budget spent, seen on %s', (day, pacing_ratio, status) => {
  const base = checkpoint([fact(15_000)], [budget(30_000, { category_id: 'food' })])
  expect(june(base, day).categories).toMatchObject([{ percent: 50, pacing_ratio, status }])
})

test.each([
  [
    '2024-06-03',
    { status: 'COLD_START', burn_index: 1, projected_spend: 300, projected_gap: 0, current_day: 3 },
  ],
  ['2024-06-04', { status: 'DANGER', burn_index: 2.5, projected_spend: 750, projected_gap: -450 }],
  ['2024-06-10', { status: 'HEALTHY', burn_index: 1, projected_spend: 300, daily_recommended: 10 }],
  ['2024-06-30', { status: 'LAST_DAY', burn_index: 0.33, projected_spend: 100, projected_gap: 200 }],
  ['2024-05-31', { status: 'HEALTHY', burn_index: 0.33, current_day: 0, day_ratio: 0, remaining_days: 30 }],
  ['2024-07-01', { status: 'HEALTHY', current_day: 30, day_ratio: 1, spend_ratio: 0.3333 }],
])('the pace of a third of the budget on %s', (day, pace) => {
  expect(june(checkpoint([fact(10_000)], [budget(30_000)]), day).burn_rate).toMatchObject(pace)
})

/** The rent on the first of a month, and a little every ten days. */
const usualMonth = (month: string) =>
  ['01', '10', '20', '30'].map((day, index) =>
    fact(index ? 10_000 : 200_000, { id: `${month}-${day}`, trans_date: `${month}-${day}` }),
  )

test.each([
  ['2024-06-02', { status: 'HEALTHY', projected_spend: 2300, projected_gap: 200 }],
  ['2024-06-04', { status: 'HEALTHY', burn_index: 0.92, projected_spend: 2300, projected_gap: 200 }],
  ['2024-06-15', { status: 'HEALTHY', projected_spend: 2200 }],
])('after months that began with the rent, this one costs as much: seen on %s', (day, pace) => {
  const rows = [...usualMonth('2024-04'), ...usualMonth('2024-05'), fact(200_000)]
  expect(june(checkpoint(rows, [budget(250_000)]), day).burn_rate).toMatchObject(pace)
})

test('a car that was bought in one of the last months is not expected again', () => {
  const car = fact(20_000_000, { trans_date: '2024-04-20' })
  const rows = [...['2024-03', '2024-04', '2024-05'].flatMap(usualMonth), car, fact(200_000)]
  const pace = { status: 'HEALTHY', projected_spend: 2300 }
  expect(june(checkpoint(rows, [budget(250_000)]), '2024-06-04').burn_rate).toMatchObject(pace)
})

test.each([
  [1001, '2024-06-04', { projected_spend: 75.08, projected_gap: 224.92 }],
  [29_971, '2024-06-28', { daily_recommended: 0.15 }],
])('half a cent is rounded up once: %i spent until %s', (spent, day, pace) => {
  expect(june(checkpoint([fact(spent)], [budget(30_000)]), day).burn_rate).toMatchObject(pace)
})

test('an overspent budget tells the deficit, a missing one asks for nothing', () => {
  expect(june(checkpoint([fact(40_000)], [budget(30_000)])).burn_rate).toMatchObject({
    status: 'OVERSPENT',
    deficit: 100,
    projected_gap: -100,
    daily_recommended: 0,
    advice: '预算已超支，可控制非必要支出或联网追加预算。',
  })
  expect(june(checkpoint([fact(40_000)]))).toMatchObject({
    overall_percent: 100,
    overall_is_overspent: false,
    burn_rate: { status: 'DISABLED', daily_recommended: 0, projected_spend: 0, advice: '尚未设置预算额度。' },
  })
})

test('a summary lists budgets, additions and what is still free', () => {
  const budgets = [
    budget(50_000, { adjusted_minor: 5000 }),
    budget(1000, { category_id: 'bus' }),
    budget(20_000, { category_id: 'food' }),
    budget(1, { period_type: 'YEAR', month: null }),
  ]
  const adjustments = [
    { id: 'a1', budget_id: 'budget-50000', delta_minor: 5000, created_at: '2024-06-05T17:05:00Z' },
    { id: 'a2', budget_id: 'budget-1000', delta_minor: 0, reason: '出差', created_at: 'soon' },
  ]
  const rows = [
    fact(300),
    fact(2000, { category_id: 'bus' }),
    fact(70, { category_id: null }),
    fact(1, { is_initial: 1 }),
    fact(2, { type: 'INCOME' }),
    fact(4, { trans_date: '2024-05-31' }),
  ]
  const summary = june(checkpoint(rows, budgets, { adjustments }))
  expect(summary).toMatchObject({
    period_label: '06月总预算',
    observed_seq: 7,
    coverage: { source: 'local', seq: 7, saved_at: 5 },
    overall_budget: 500,
    overall_total_budget: 550,
    overall_spent: 23.7,
    overall_remaining: 526.3,
    overall_remaining_percent: 95.7,
    overall_adjustments: [{ id: 'a1', delta: 50, reason: '临时追加预算', created_at: '06月06日 01:05' }],
    available_categories: [],
  })
  expect(summary.categories).toMatchObject([
    {
      category_name: '交通',
      spent: 20,
      status_label: '已超支',
      adjustments: [{ reason: '出差', created_at: '' }],
    },
    { category_name: '餐饮', spent: 3, status_color: 'emerald' },
  ])
  expect(june(checkpoint([])).available_categories.map(({ id }) => id)).toEqual(['food', 'bus'])
})

test('a year has its own budgets and days', () => {
  const base = checkpoint(
    [fact(100), fact(7, { trans_date: '2023-12-31' })],
    [budget(1000, { period_type: 'YEAR', month: null }), budget(5)],
  )
  const summary = computeBudgetSummary(base, nothing, 'YEAR', 2024, 1, noon('2024-03-01'))
  expect(summary).toMatchObject({
    period_label: '2024年总预算',
    month: null,
    overall_budget: 10,
    overall_spent: 1,
    burn_rate: { total_days: 366, current_day: 61 },
  })
})

const local = (row: FinancialFact): ProjectionIntent => ({
  kind: 'transaction',
  id: row.id,
  row: { ...row, amount: 0, is_initial: undefined } as unknown as TransactionRow,
})

test('local changes count like the same records in a checkpoint', async () => {
  const rows = [fact(100), fact(200), fact(300, { is_initial: 1 })]
  const intents = [
    local({ ...rows[0]!, trans_date: '2024-05-31' }),
    local(rows[2]!),
    local(fact(50, { category_id: null })),
    { kind: 'transaction' as const, id: 'f200', row: null },
  ]
  const engine = await buildBudgetEngineAsync(checkpoint(rows))
  const ask = (given: ProjectionInputs) => engine(given, 'MONTH', 2024, 6, noon('2024-06-10')).overall_spent
  expect([ask(nothing), ask({ ...nothing, intents }), ask(nothing)]).toEqual([3, 0.5, 3])
})

const event = (fields: object) =>
  ({ state: 'PENDING', entity_type: 'transaction', payload: {}, ...fields }) as any
const refused = { kind: 'transaction' as const, id: 'x', row: null, rejected: true }
const withoutFood = { kind: 'category' as const, id: 'food', row: { id: 'food', is_deleted: 1 } as any }

test.each<[string, FinancialCheckpoint, Partial<ProjectionInputs>?]>([
  ['尚未完整下载预算基线', checkpoint([], [], {}, { budget_schema: undefined })],
  ['尚未完整下载预算基线', checkpoint([], [], { version: 2 })],
  ['预算基线待更新', checkpoint([]), { requiredSeq: 8 }],
  ['存在待核对账目', checkpoint([]), { events: [event({ state: 'REJECTED' })] }],
  ['存在待核对账目', checkpoint([]), { intents: [refused] }],
  ['预算配置不完整', checkpoint([], [], { adjustments: undefined })],
  ['预算分类范围无效', checkpoint([], [], { categories: [{ id: 'a', book_id: 'b2' } as any] })],
  [
    '分类删除涉及预算，请先核对',
    checkpoint([], [budget(1, { category_id: 'food' })]),
    { intents: [withoutFood] },
  ],
  ['预算配置重复或范围无效，请核对', checkpoint([], [budget(1), budget(2)])],
  ['预算配置重复或范围无效，请核对', checkpoint([], [budget(1, { category_id: 'pay' })])],
  ['预算事实金额需要核对', checkpoint([], [budget(-1)])],
  ['预算追加记录无效', checkpoint([], [], { adjustments: [{ id: 'a', budget_id: 'x', delta_minor: 1 }] })],
  ['旧账目操作待准备预算基线', checkpoint([]), { events: [event({ payload: { id: 'x' } })] }],
  ['预算流水范围需要核对', checkpoint([fact(1, { is_initial: undefined })])],
  ['请选择真实的日历日期', checkpoint([fact(1, { trans_date: '2024-06-31' })])],
  ['预算合计超出安全范围', checkpoint([fact(Number.MAX_SAFE_INTEGER), fact(1)])],
])('refuses to guess: %s', (message, base, inputs) => {
  const ask = () => createBudgetEngine(base)({ ...nothing, ...inputs }, 'MONTH', 2024, 6)
  expect(ask).toThrow(message)
})

test('a year is asked with a month too', () => {
  expect(() => computeBudgetSummary(checkpoint([]), nothing, 'YEAR', 2024, 0)).toThrow('预算周期无效')
})
