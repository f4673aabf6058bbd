import type { CheckpointAccount } from '@/ledger/checkpoint'
import type { TransactionRow } from '@/ledger/types'

/** A record, or many that count alike with their amounts added up. */
export type Countable = Pick<TransactionRow, 'type' | 'business_kind' | 'account_id' | 'is_initial'> & {
  amount_minor: bigint
}

type Account = Pick<CheckpointAccount, 'id' | 'initial_balance_minor'>

const TRANSFER_DIRECTIONS: Record<string, 1n | -1n> = {
  TRANSFER_OUT: -1n,
  SETTLEMENT_OUT: -1n,
  TRANSFER_IN: 1n,
  SETTLEMENT_IN: 1n,
}

/** Whether a record adds to its account or takes from it. A settlement in no account's money does neither. */
export function directionOf({
  type,
  business_kind,
}: Pick<Countable, 'type' | 'business_kind'>): 1n | -1n | 0n {
  if (type === 'EXPENSE') return -1n
  if (type === 'INCOME') return 1n
  return TRANSFER_DIRECTIONS[business_kind ?? ''] ?? 0n
}

/** What a record adds to the balance of each account, in minor units. */
export function postingEffects(record: Countable): Record<string, string> {
  const effect = directionOf(record) * record.amount_minor
  return record.account_id && effect ? { [record.account_id]: String(effect) } : {}
}

/** The balance of every account: its opening balance and all that was booked on it. */
export function balancesOf(accounts: Account[], records: Countable[]): Map<string, bigint> {
  const balances = new Map(
    accounts.map(({ id, initial_balance_minor = 0 }) => [id, BigInt(initial_balance_minor)]),
  )
  for (const record of records) {
    const balance = balances.get(record.account_id ?? '')
    if (balance !== undefined)
      balances.set(record.account_id!, balance + directionOf(record) * record.amount_minor)
  }
  return balances
}

/** What was spent and earned. Opening balances and moves between accounts are neither. */
export function turnoverOf(records: Countable[]): { expense: bigint; income: bigint } {
  const turnover = { expense: 0n, income: 0n }
  for (const { type, is_initial, amount_minor } of records) {
    if (is_initial) continue
    if (type === 'EXPENSE') turnover.expense += amount_minor
    if (type === 'INCOME') turnover.income += amount_minor
  }
  return turnover
}
