import type { CheckpointAccount } from '@/ledger/checkpoint'
import { postingDirection } from '@/ledger/projection/posting-direction'
import type { TransactionRow } from '@/ledger/types'

/** A record, or many that count alike with their amounts added up. */
export type Countable = Pick<TransactionRow, 'type' | 'business_kind' | 'account_id' | 'is_initial'> & {
  amount_minor: bigint
}

type Account = Pick<CheckpointAccount, 'id' | 'initial_balance_minor'>

/** What a record adds to the balance of each account, in minor units. */
export function postingEffects(record: Countable): Record<string, string> {
  const effect = effectOf(record)
  return record.account_id && effect ? { [record.account_id]: String(effect) } : {}
}

/** The balance of every account: its opening balance and all that was booked on it. */
export function balancesOf(accounts: Account[], records: Countable[]): Map<string, bigint> {
  const balances = new Map(
    accounts.map(({ id, initial_balance_minor = 0 }) => [id, BigInt(initial_balance_minor)]),
  )
  for (const record of records) {
    const balance = balances.get(record.account_id ?? '')
    if (balance !== undefined) balances.set(record.account_id!, balance + effectOf(record))
  }
  return balances
}

/** What was spent and earned. Opening balances and moves between accounts are neither. */
export function turnoverOf(records: Pick<Countable, 'type' | 'is_initial' | 'amount_minor'>[]): {
  expense: bigint
  income: bigint
} {
  const turnover = { expense: 0n, income: 0n }
  for (const { type, is_initial, amount_minor } of records) {
    if (is_initial) continue
    if (type === 'EXPENSE') turnover.expense += amount_minor
    if (type === 'INCOME') turnover.income += amount_minor
  }
  return turnover
}

const effectOf = (record: Countable) => BigInt(postingDirection(record)) * record.amount_minor
