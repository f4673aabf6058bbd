/*
 * Pins down how a record moves the balance of its account and when it counts as spent or earned.
 * The cases vary one default record, an expense of 1250 on `wallet`. Single records come first,
 * for direction and sign, then a whole list in three currencies, then a sum too large for a
 * number.
 */
import { expect, test } from 'vitest'
import type { TransactionRow } from '@/ledger/types'
import { shownAmount } from './amounts'
import { balancesOf, postingEffects, turnoverOf, type Countable } from './rules'

const record = (fields: Partial<Countable>): Countable => ({
  type: 'EXPENSE',
  account_id: 'wallet',
  amount_minor: 1250n,
  ...fields,
})

test.each<[TransactionRow['type'], TransactionRow['business_kind'], string | undefined]>([
  ['EXPENSE', undefined, '-1250'],
  ['EXPENSE', 'NORMAL', '-1250'],
  ['INCOME', 'STANDARD', '1250'],
  ['TRANSFER', 'TRANSFER_OUT', '-1250'],
  ['TRANSFER', 'TRANSFER_IN', '1250'],
  ['TRANSFER', 'SETTLEMENT_OUT', '-1250'],
  ['TRANSFER', 'SETTLEMENT_IN', '1250'],
  ['TRANSFER', undefined, undefined],
])('%s %s adds %s to its account', (type, business_kind, effect) => {
  // A transfer without a business kind has no direction: its effect is 0, and the result is an
  // empty object, not an entry of 0.
  expect(postingEffects(record({ type, business_kind }))).toEqual(effect ? { wallet: effect } : {})
  expect(postingEffects(record({ type, business_kind, account_id: null }))).toEqual({})
})

// In minor units `wallet` ends at 10000 + 300 - 1250 + 1000 = 10050, and `card`, which has no
// opening balance, at -1250. Turnover skips the transfer and the initial 1000, so 1250 is spent
// and 300 earned.
test.each([
  ['CNY', [100.5, -12.5], [12.5, 3]],
  ['JPY', [10050, -1250], [1250, 300]],
  ['KWD', [10.05, -1.25], [1.25, 0.3]],
])('balances and turnover in %s', (currency, balances, turnover) => {
  const accounts = [{ id: 'wallet', initial_balance_minor: 10000 }, { id: 'card' }]
  const records = [
    record({ type: 'INCOME', amount_minor: 300n }),
    record({ type: 'TRANSFER', business_kind: 'TRANSFER_OUT' }),
    record({ type: 'INCOME', is_initial: 1, amount_minor: 1000n }),
    record({ account_id: 'card' }),
    record({ account_id: null, amount_minor: 0n }),
  ]
  const shown = (amounts: Iterable<bigint>) => [...amounts].map((amount) => shownAmount(amount, currency))
  expect(shown(balancesOf(accounts, records).values())).toEqual(balances)
  const { expense, income } = turnoverOf(records)
  expect(shown([expense, income])).toEqual(turnover)
})

// The sum is 2^54 - 1, odd and above 2^53, so a number would round it.
test('sums stay exact beyond what a number can hold', () => {
  const most = BigInt(Number.MAX_SAFE_INTEGER)
  const records = [
    record({ amount_minor: most }),
    record({ amount_minor: most }),
    record({ amount_minor: 1n }),
  ]
  const [balance] = balancesOf([{ id: 'wallet' }], records).values()
  expect(balance).toBe(-(most * 2n + 1n))
})
