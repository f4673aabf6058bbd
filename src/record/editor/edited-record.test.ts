import { expect, test } from 'vitest'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'
import { accountsFor, categoriesFor, changesOf, readRecord, type EditedRecord } from './edited-record'

const record = (fields: Partial<TransactionRow> = {}): TransactionRow => ({
  id: 'r1',
  book_id: 'home',
  type: 'EXPENSE',
  currency: 'CNY',
  amount: 12.3,
  amount_minor: 1230,
  trans_date: '2027-01-05',
  category_id: 'food',
  category_name: '餐饮',
  category_icon: 'food',
  account_id: 'old-debt',
  account_name: '借款 (老王)',
  notes: '午饭',
  tags: ['聚餐'],
  ...fields,
})

const edit = (row: TransactionRow, changes: Partial<EditedRecord>) => {
  const before = readRecord(row, 'CNY')
  return changesOf(before, { ...structuredClone(before), ...changes })
}

const salary = { id: 'salary', name: '工资', icon_key: 'money' }
const shopping: CategoryRow = { id: 'shopping', name: '购物', type: 'EXPENSE', icon_key: 'food' }
const card: AccountRow = { id: 'card', name: '工资卡', current_balance: 5 }

test.each<[string, Partial<EditedRecord>, object]>([
  ['nothing', {}, {}],
  ['spaces around the notes', { notes: ' 午饭 ' }, {}],
  ['a typo in the notes', { notes: '晚饭' }, { notes: '晚饭' }],
  ['the notes taken away', { notes: '' }, { notes: '' }],
  ['the amount', { amount: '15.00' }, { amount: '15.00' }],
  ['the day', { date: '2026-12-31' }, { trans_date: '2026-12-31' }],
  ['the tags', { tags: [] }, { tags: [] }],
  ['another account', { account: card }, { account_id: 'card', account_name: '工资卡' }],
  ['no account', { account: null }, { account_id: null, account_name: '' }],
  [
    'the category, and with it the type to which it belongs',
    { category: shopping },
    { type: 'EXPENSE', category_id: 'shopping', category_name: '购物', category_icon: 'food' },
  ],
  [
    'the type, and with it the category',
    { type: 'INCOME', category: salary },
    { type: 'INCOME', category_id: 'salary', category_name: '工资', category_icon: 'money' },
  ],
  ['a receipt', { receipts: ['/a'] }, { images: '["/a"]' }],
])('of a record only the change is sent: %s', (_, changes, sent) => {
  expect(edit(record(), changes)).toEqual(sent)
})

test('a transfer keeps its type and its accounts', () => {
  const transfer = record({
    type: 'TRANSFER',
    batch_id: 'b',
    category_id: null,
    business_kind: 'TRANSFER_OUT',
  })
  expect(edit(transfer, { amount: '20.00', notes: '还钱' })).toEqual({ amount: '20.00', notes: '还钱' })
})

test.each([
  [{}, '12.30'],
  [{ currency: 'KWD' }, '1.230'],
  [{ amount_minor: undefined, amount: '8.5' }, '8.5'],
])('a record with %j opens with %s', (fields, amount) => {
  expect(readRecord(record(fields), 'CNY').amount).toBe(amount)
})

test.each([
  ['["/a","/b"]', ['/a', '/b']],
  ['/uploads/receipts/old.jpg', ['/uploads/receipts/old.jpg']],
  ['{"url":"/a"}', ['{"url":"/a"}']],
  ['', []],
])('the receipts of %s', (images, receipts) => {
  const row = record({ images })
  expect(readRecord(row, 'CNY').receipts).toEqual(receipts)
  expect(edit(row, {})).toEqual({})
  if (images) expect(edit(row, { receipts: [] })).toEqual({ images: '' })
})

test.each<[string, AccountRow[], string[]]>([
  [
    'is a debt',
    [card, { id: 'old-debt', name: '借款 (老王)', group_type: 'RECEIVABLE' }],
    ['old-debt', 'card'],
  ],
  ['no longer exists', [card], ['old-debt', 'card']],
  ['is hidden', [card, { id: 'old-debt', name: '旧卡' }], ['old-debt', 'card']],
])('the own account of a record is offered, also when it %s', (_, known, offered) => {
  const accounts = accountsFor(readRecord(record(), 'CNY'), known, { hidden_account_ids: ['old-debt'] })
  expect(accounts.map(({ id }) => id)).toEqual(offered)
})

test.each([
  ['EXPENSE', ['餐饮', '购物']],
  ['INCOME', []],
] as const)(
  'a category that no longer exists is offered to its own record, under %s: %j',
  (type, offered) => {
    const categories = categoriesFor(readRecord(record(), 'CNY'), type, [shopping])
    expect(categories.map(({ name }) => name)).toEqual(offered)
  },
)
