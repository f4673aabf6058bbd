import { expect, test } from 'vitest'
import type { TransactionRow } from '@/ledger/types'
import { accountKindLabel, adjustedAt, adjustedText, movesOut } from './account-texts'
import { findBanks } from './find-banks'

test.each([
  ['CREDIT_CARD', '', '信用卡'],
  ['', 'RECEIVABLE', '债权'],
  ['DEBIT_CARD', 'DEBIT', '储蓄卡'],
  [undefined, undefined, '储蓄卡'],
])('an account of type %s in the group %s is called %s', (type, group, label) => {
  expect(accountKindLabel(type, group)).toBe(label)
})

test.each([
  ['EXPENSE', undefined, true],
  ['INCOME', undefined, false],
  ['TRANSFER', 'TRANSFER_OUT', true],
  ['TRANSFER', 'TRANSFER_IN', false],
] as const)('%s %s leaves the account: %s', (type, business_kind, isOut) => {
  expect(movesOut({ type, business_kind } as TransactionRow)).toBe(isOut)
})

test.each([
  ['2024-05-06T06:03:00', '2024-05-06 14:03'],
  ['2024-05-06T06:03:00Z', '2024-05-06 14:03'],
  ['2024-05-06T23:03:00+08:00', '2024-05-06 23:03'],
  ['soon', '—'],
  [null, '—'],
])('a correction of %s was made at %s', (time, text) => expect(adjustedAt(time)).toBe(text))

test('a correction is as exact as it was booked', () => {
  expect(adjustedText('0.1', 10, 'CNY')).toBe('0.10')
  expect(adjustedText('1234.5', undefined, 'KWD')).toBe('1,234.500')
})

test('a bank is found by its name, its initials and its code, whatever category was chosen', () => {
  for (const words of ['招商', ' ZSYH ', 'cmb']) {
    expect(findBanks(words, '国有大行', false).map(({ name }) => name)).toContain('招商银行')
  }
  expect(findBanks('', '国有大行', false)).toHaveLength(6)
  expect([findBanks('', '全部', false).length, findBanks('', '全部', true).length]).toEqual([20, 128])
  expect(findBanks('没有这家', '全部', true)).toEqual([])
})
