/*
 * Turns a local transaction row into a fact with a signed effect on its account, after checking
 * currency, amount and direction.
 */
import type { FinancialCheckpoint, FinancialFact } from '../checkpoint'
import { Failure } from '@/base/failure'
import type { TransactionRow } from '../types'
import { checkedFact } from './facts'
import { postingDirection } from './posting-direction'

/** What a record that the checkpoint lacks means for the balances. */
export function localFact(checkpoint: FinancialCheckpoint, row: TransactionRow): FinancialFact {
  const { currency, amount_minor = 0, account_id } = row
  // A missing amount defaults to 0 and is therefore refused here.
  if (currency !== checkpoint.currency || !Number.isSafeInteger(amount_minor) || amount_minor <= 0) {
    throw new Failure('本地流水币种或金额需要核对')
  }
  const direction = postingDirection(row)
  if (account_id && !direction) throw new Failure('历史结算方向待确认，不能推算余额')
  // An expense of 1250 on "a1" gives { a1: -1250 }. A row without an account has no effect on
  // balances, so its direction may stay unknown.
  const posting_effects = account_id ? { [account_id]: amount_minor * direction } : {}
  return checkedFact(checkpoint, { ...row, currency, amount_minor, posting_effects })
}
