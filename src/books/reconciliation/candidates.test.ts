import { expect, test } from 'vitest'
import { addDays } from '@/ledger/dates'
import { finishNow } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { findLedgerCandidates, normalizeMerchant, type MatchScope } from './candidates'
import type { StatementRow } from './statement'

const SCOPE: MatchScope = { currency: 'CNY', dateToleranceDays: 0, accountId: '' }

const payment = (change: Partial<StatementRow> = {}): StatementRow => ({
  id: 'row-2',
  line: 2,
  date: '2026-05-10',
  amount: '12.50',
  type: 'EXPENSE',
  merchant: '',
  reference: '',
  duplicate: false,
  ...change,
})

const record = (id: string, change: Partial<TransactionRow> = {}): TransactionRow => ({
  id,
  book_id: 'home',
  type: 'EXPENSE',
  currency: 'CNY',
  amount: 12.5,
  amount_minor: 1250,
  trans_date: '2026-05-10',
  account_id: 'card',
  ...change,
})

function find(ledger: TransactionRow[], scope: Partial<MatchScope> = {}, row = payment()) {
  return finishNow(findLedgerCandidates([row], ledger, { ...SCOPE, ...scope })).get(row.id)
}

const idsOf = (...found: Parameters<typeof find>) => find(...found)?.map(({ id }) => id)

test('a record is offered for its amount, direction, currency and account', () => {
  const ledger = [
    record('lunch'),
    record('old', { amount_minor: undefined, amount: '12.50' }),
    record('dearer', { amount_minor: 1251, amount: 12.51 }),
    record('odd', { amount_minor: undefined, amount: '12.505' }),
    record('salary', { type: 'INCOME' }),
    record('moved', { type: 'TRANSFER' }),
    record('abroad', { currency: 'USD' }),
    record('cash', { account_id: 'purse' }),
  ]
  expect(idsOf(ledger)).toEqual(['cash', 'lunch', 'old'])
  expect(idsOf(ledger, { accountId: 'purse' })).toEqual(['cash'])
  expect(idsOf(ledger, { currency: 'USD' })).toEqual(['abroad'])
  expect(idsOf(ledger, {}, payment({ rejected: '零金额不参与核对' }))).toBeUndefined()
})

test('a record may lie so many days before or after', () => {
  const ledger = [-8, -7, 0, 3, 8].map((days) =>
    record(`${days}`, { trans_date: addDays('2026-05-10', days) }),
  )
  expect(idsOf(ledger)).toEqual(['0'])
  expect(idsOf(ledger, { dateToleranceDays: 7 })).toEqual(['0', '3', '-7'])
})

test('the same merchant comes first, then the nearest day, and twenty are enough', () => {
  const others = Array.from({ length: 30 }, (_, index) =>
    record(`${index + 10}`, { trans_date: addDays('2026-05-10', index % 2) }),
  )
  const ledger = [
    ...others.reverse(),
    record('far', { trans_date: '2026-05-12', notes: 'ＫＦＣ 人民路', category_name: '餐饮' }),
  ]
  const found = find(ledger, { dateToleranceDays: 3 }, payment({ merchant: 'kfc(人民路)' }))!
  expect(found).toHaveLength(20)
  expect(found[0]).toEqual({
    id: 'far',
    date: '2026-05-12',
    category: '餐饮',
    amount: '12.50',
    type: 'EXPENSE',
    merchant: 'ＫＦＣ 人民路',
    dateDifference: 2,
    merchantEqual: true,
  })
  const days = found.slice(1).map(({ id, dateDifference }) => `${dateDifference} ${id}`)
  expect(days).toEqual([...days].sort())
  expect(days[0]).toBe('0 10')
  expect(days.at(-1)).toBe('1 17')
})

test('rows of one day and amount share their records, each with its own merchant first', () => {
  const rows = ['面馆', '超市', ''].map((merchant, line) => payment({ id: `row-${line}`, merchant }))
  const ledger = [record('a'), record('noodles', { notes: '面馆' }), record('shop', { notes: '超市' })]
  const found = finishNow(findLedgerCandidates(rows, ledger, SCOPE))
  expect([...found.values()].map((candidates) => candidates.map(({ id }) => id))).toEqual([
    ['noodles', 'a', 'shop'],
    ['shop', 'a', 'noodles'],
    ['a', 'noodles', 'shop'],
  ])
})

test.each([
  ['美团－外卖（上海）', '美团外卖上海'],
  ['ＡＢＣ　Café 1', 'abccafé1'],
])('%s is %s', (text, name) => expect(normalizeMerchant(text)).toBe(name))
