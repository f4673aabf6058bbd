/*
 * Checks the figures that are projected from a checkpoint and the local changes laid over it. Most
 * tests start from the same three facts and four accounts, turn local changes into intents, and
 * compare balances, months and the asset summary. The later ones cover the inputs that must be
 * refused, an engine that is asked several times, and a preparation that is broken off.
 */
import { expect, test } from 'vitest'
import { readHistory } from '../assets/asset-history'
import type { FinancialCheckpoint, FinancialFact, ProjectionInputs, ProjectionIntent } from '../checkpoint'
import { Failure } from '@/base/failure'
import type { TransactionRow } from '../types'
import {
  buildProjectionEngineAsync,
  computeFinancialProjection,
  createProjectionEngine,
} from './financial-projection'

/**
 * Amounts are positive minor units; the direction lies in the sign of the posting effects, which
 * are kept by account id.
 */
const salary = fact('f1', { type: 'INCOME', amount_minor: 500_000, posting_effects: { bank: '500000' } })
const lunch = fact('f2', { amount_minor: 1250, posting_effects: { bank: '-1250' } })
const opening = fact('f3', {
  type: 'INCOME',
  amount_minor: 100,
  is_initial: 1,
  posting_effects: { card: '100' },
})

const nothing: ProjectionInputs = { intents: [], events: [], requiredSeq: 0 }

/**
 * The account defaults to the first one that the posting effects name, or to null without any.
 */
function fact(id: string, fields: Partial<FinancialFact>): FinancialFact {
  return {
    id,
    book_id: 'b1',
    currency: 'CNY',
    type: 'EXPENSE',
    amount_minor: 1,
    trans_date: '2024-05-06',
    account_id: Object.keys(fields.posting_effects ?? {})[0] ?? null,
    posting_effects: {},
    ...fields,
  }
}

/**
 * The total counts the rows passed as the first argument, not those in the other fields. A case
 * that replaces the rows there must therefore give its own total, or it would fail as incomplete.
 */
function checkpoint(rows: FinancialFact[], fields: Partial<FinancialCheckpoint> = {}): FinancialCheckpoint {
  return {
    book_id: 'b1',
    snapshot_id: 's1',
    seq: 7,
    currency: 'CNY',
    saved_at: 1,
    total: rows.length,
    rows,
    accounts: [
      { id: 'card', name: '信用卡', group_type: 'PAYABLE', sort_order: 2, initial_balance_minor: -30_000 },
      { id: 'bank', name: '工资卡', sort_order: 1, initial_balance_minor: '1000' },
      { id: 'cash', name: '现金', group_type: 'CASH', sort_order: 2, initial_balance_minor: 0 },
      { id: 'system', name: '内部', is_system: 1, initial_balance_minor: 900 },
    ],
    ...fields,
  }
}

/**
 * The row has an amount of 0 and, unless a test gives some, no posting effects. What it moves must
 * therefore come from amount_minor, the kind of record and the account.
 */
const record = (id: string, fields: Partial<TransactionRow>): ProjectionIntent => ({
  kind: 'transaction',
  id,
  row: { ...fact(id, {}), amount: 0, account_id: 'bank', ...fields } as TransactionRow,
})

const gone = (id: string): ProjectionIntent => ({ kind: 'transaction', id, row: null })

const project = (intents: ProjectionIntent[], base = checkpoint([salary, lunch, opening])) =>
  computeFinancialProjection(base, { ...nothing, intents })

const balances = (intents: ProjectionIntent[]) =>
  Object.fromEntries(project(intents).accounts.map((account) => [account.id, account.current_balance]))

// The bank has 1000 + 500,000 - 1250 = 499,750 minor units, and the card -30,000 + 100 = -29,900.
// The opening fact moves the card's balance and is in the count of 3, but the month leaves it out:
// 2 records and an income of 5000. The system account has a balance but no part in the summary.
test('without local changes the figures are those of the checkpoint', () => {
  const { accounts, months, summary, ...rest } = project([])
  expect(rest).toEqual({ seq: 7, saved_at: 1, count: 3, currency: 'CNY' })
  expect(accounts.map(({ id, current_balance_minor }) => [id, current_balance_minor])).toEqual([
    ['system', '900'],
    ['bank', '499750'],
    ['card', '-29900'],
    ['cash', '0'],
  ])
  expect(months).toEqual({ '2024-05': { income: 5000, expense: 12.5, balance: 4987.5, count: 2 } })
  expect(summary).toMatchObject({ total_asset: 4997.5, total_debt: 299, net_asset: 4698.5 })
  expect(summary.groups.map((group) => [group.group_name, group.total_balance])).toEqual([
    ['银行卡', 4997.5],
    ['信用卡与负债', -299],
    ['现金', 0],
  ])
})

test('a local record is counted at once, and its deletion takes it back', () => {
  const changed = project([record('new', { amount_minor: 1250 })])
  expect(changed.accounts.find(({ id }) => id === 'bank')?.current_balance).toBe(4985)
  expect(changed.months['2024-05']).toMatchObject({ expense: 25, count: 3 })
  // The checkpoint does not hold this record, so its deletion must leave no trace in any figure.
  expect(project([gone('new')])).toEqual(project([]))
  // The opening fact remains, but it belongs to no month, so no empty month may stay behind.
  expect(project([gone('f1'), gone('f2')]).months).toEqual({})
})

// Cash starts at 0, so the 2000 minor units show as 20 or -20, with the sign given by the business
// kind alone.
test.each([
  ['TRANSFER_IN', { cash: 20 }],
  ['SETTLEMENT_IN', { cash: 20 }],
  ['TRANSFER_OUT', { cash: -20 }],
  ['SETTLEMENT_OUT', { cash: -20 }],
] as const)('a %s leg moves the balance', (business_kind, expected) => {
  const leg = record('leg', { type: 'TRANSFER', business_kind, amount_minor: 2000, account_id: 'cash' })
  expect(balances([leg])).toMatchObject(expected)
})

// This settlement names no direction, which is accepted here because there is no account whose
// balance would depend on it.
test('a debt that was paid without an account moves no balance', () => {
  const paid = {
    type: 'TRANSFER',
    business_kind: 'SETTLEMENT',
    amount_minor: 2000,
    account_id: null,
  } as const
  expect(balances([record('paid', paid)])).toEqual(balances([]))
})

// The adjustment comes before the account that it adjusts, and its 700 must still win over the
// opening 500. The renamed bank keeps the opening balance of the checkpoint: 1000 + 500,000 - 1250
// shows as 4997.5, although the change says 0. Cash can go because no fact uses it, and its group
// goes with it.
test('accounts follow their local changes', () => {
  const renamed = { id: 'bank', name: '新卡', initial_balance_minor: 0 }
  const added = { id: 'new', name: '零钱', initial_balance_minor: 500 }
  const adjusted = { adjustment_schema: 1, currency: 'CNY', result_initial_minor: 700 }
  const { accounts, summary } = project([
    { kind: 'account_adjust', id: 'new', row: adjusted },
    { kind: 'account', id: 'bank', row: renamed },
    { kind: 'account', id: 'new', row: added },
    deleted('cash'),
  ])
  expect(accounts.find(({ id }) => id === 'bank')).toMatchObject({ name: '新卡', current_balance: 4997.5 })
  expect(accounts.find(({ id }) => id === 'new')).toMatchObject({ current_balance: 7 })
  expect(summary.groups.map(({ group_type }) => group_type)).toEqual(['DEBIT', 'CREDIT'])
})

const event = (fields: object) =>
  ({ state: 'PENDING', entity_type: 'transaction', payload: {}, ...fields }) as any
const abandon = () => {
  throw new Failure('账本已切换')
}
const deleted = (id: string) => ({
  kind: 'account' as const,
  id,
  row: { id, name: '', is_deleted: 1 as const },
})

// Each row gives the message, then what differs from an empty request, then what differs from the
// sound checkpoint. The bounds are tight: a total of 4 against 3 rows, or a required seq of 8
// against 7, is enough to be refused. Cash, deletable in the test above, is refused here once a
// new record uses it.
test.each<[string, Partial<ProjectionInputs>, Partial<FinancialCheckpoint>?]>([
  ['尚未完整下载财务基线', {}, { total: 4 }],
  ['正在读取另一页面更新的财务基线', { checkpointId: 's2' }],
  ['已发现云端新变更，财务基线待更新', { requiredSeq: 8 }],
  ['存在待核对操作，余额暂用历史快照', { events: [event({ state: 'REJECTED' })] }],
  ['存在待核对操作，余额暂用历史快照', { intents: [{ ...gone('f1'), rejected: true }] }],
  ['不支持的币种，请核对账本币种', {}, { currency: 'XYZ' }],
  ['旧操作正在准备财务基线', { events: [event({ payload: { id: 'f1' } })] }],
  ['旧余额调整需要核对，暂用历史快照', { intents: [{ kind: 'account_adjust', id: 'bank', row: null }] }],
  ['账户资料尚待确认', { intents: [{ kind: 'account', id: 'bank', row: null }] }],
  ['账户删除仍有财务历史需要核对', { intents: [record('new', { account_id: 'cash' }), deleted('cash')] }],
  ['账户删除仍有财务历史需要核对', { intents: [deleted('system')] }],
  ['本地流水币种或金额需要核对', { intents: [record('new', { currency: 'USD' })] }],
  ['历史结算方向待确认，不能推算余额', { intents: [record('new', { type: 'TRANSFER' })] }],
  ['历史财务事实需要核对', {}, { rows: [fact('x', { amount_minor: 0 })], total: 1 }],
  ['金额事实缺少精确整数', {}, { rows: [fact('x', { posting_effects: { bank: '1.5' } })], total: 1 }],
  ['入账分录引用缺失账户', { intents: [record('new', { account_id: 'lost' })] }],
  [
    '调账依据不完整，请核对',
    {
      intents: [
        {
          kind: 'account_adjust',
          id: 'lost',
          row: { adjustment_schema: 1, currency: 'CNY', result_initial_minor: 1 },
        },
      ],
    },
  ],
  [
    '财务合计超出安全展示范围',
    {},
    { rows: [fact('x', { posting_effects: { bank: '9007199254740992' } })], total: 1 },
  ],
])('refuses to guess: %s', async (message, inputs, fields) => {
  const faulty = checkpoint([salary, lunch, opening], fields)
  const asked = { ...nothing, ...inputs }
  expect(() => computeFinancialProjection(faulty, asked)).toThrow(message)
  // A faulty checkpoint must not make the preparation itself fail, since this await stands outside
  // any expectation. The refusal has to wait until the engine is asked, with the same message as
  // the direct way.
  const engine = await buildProjectionEngineAsync(faulty, () => {})
  expect(() => engine(asked)).toThrow(message)
})

// The engine knows the first 200 of 300 facts. The changes delete 50 of them, move 100 to another
// day and add 100 new ones, so the merged checkpoint holds 50 + 200 = 250 facts and must yield the
// same figures.
test('local changes count like the same facts in a checkpoint', () => {
  const rows = Array.from({ length: 300 }, (_, index) => {
    const amount_minor = ((index * 7919) % 90_000) + 1
    const trans_date = `2024-${String((index % 12) + 1).padStart(2, '0')}-01`
    return fact(`f${index}`, { amount_minor, trans_date, posting_effects: { bank: -amount_minor } })
  })
  const engine = createProjectionEngine(checkpoint(rows.slice(0, 200)))
  const untouched = engine(nothing)
  const edited = rows.slice(100).map((row) => ({ ...row, trans_date: '2023-12-31' }))
  const intents = [
    ...rows.slice(0, 50).map(({ id }) => gone(id)),
    ...edited.map((row) => record(row.id, row as object)),
  ]
  const merged = checkpoint([...rows.slice(50, 100), ...edited])
  const figures = engine({ ...nothing, intents })
  const { changed_postings } = figures.summary.local_projection
  // Only the changed engine has postings to report here, so they are taken out before the
  // comparison and checked on their own below.
  figures.summary.local_projection.changed_postings = []
  expect(figures).toEqual(computeFinancialProjection(merged, nothing))
  // Laid over the history of the old facts, the postings must give that of the merged ones, which
  // needs each moved fact taken back on its former day.
  expect(readHistory(changed_postings, readHistory(rows.slice(0, 200)))).toEqual(readHistory(merged.rows))
  // Asked again without changes, the engine must answer as at first: one request may not leave
  // anything in the shared base.
  expect(engine(nothing)).toEqual(untouched)
})

// The callback throws as soon as it is called, so the test passes only if the preparation calls it
// before finishing and lets its error through. The many rows make the work long enough for that.
test('the preparation stops when the page has moved on', async () => {
  const rows = Array.from({ length: 60_000 }, (_, index) =>
    fact(`f${index}`, { posting_effects: { bank: '-1' } }),
  )
  await expect(buildProjectionEngineAsync(checkpoint(rows), abandon)).rejects.toThrow('账本已切换')
})
