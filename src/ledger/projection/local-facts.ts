import type { FinancialCheckpoint, FinancialFact } from '../checkpoint'
import type { BusinessKind, TransactionRow } from '../types'
import { checkedFact } from './facts'

const TRANSFER_DIRECTIONS: Partial<Record<BusinessKind, 1 | -1>> = {
  TRANSFER_OUT: -1,
  SETTLEMENT_OUT: -1,
  TRANSFER_IN: 1,
  SETTLEMENT_IN: 1,
}

/** What a record that the checkpoint lacks means for the balances. */
export function localFact(checkpoint: FinancialCheckpoint, row: TransactionRow): FinancialFact {
  const { currency, amount_minor = 0, account_id } = row
  if (currency !== checkpoint.currency || !Number.isSafeInteger(amount_minor) || amount_minor <= 0) {
    throw new Error('本地流水币种或金额需要核对')
  }
  const direction = directionOf(row)
  if (!direction) throw new Error('历史结算方向待确认，不能推算余额')
  const posting_effects = account_id ? { [account_id]: amount_minor * direction } : {}
  return checkedFact(checkpoint, { ...row, currency, amount_minor, posting_effects })
}

function directionOf({ type, business_kind = 'STANDARD' }: TransactionRow): 1 | -1 | undefined {
  if (type === 'EXPENSE') return -1
  if (type === 'INCOME') return 1
  return type === 'TRANSFER' ? TRANSFER_DIRECTIONS[business_kind] : undefined
}
