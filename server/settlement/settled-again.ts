import type { TransactionRow } from '@/ledger/types'
import type { Database } from '../database/database'
import { readRepayments, settlementOf } from './settlement'

interface Settled {
  month: string
  from_user_id: string
  to_user_id: string
}

/**
 * Whether the debt that a deleted record had settled was paid in another way since: to bring the record back would count
 * it twice.
 */
export function isSettledAgain(
  database: Database,
  bookId: string,
  { id, amount_minor }: TransactionRow,
): boolean {
  const settled = database.get<Settled>(
    'SELECT month, from_user_id, to_user_id FROM settlements WHERE book_id = ? AND transaction_id = ?',
    bookId,
    id,
  )
  if (!settled) return false
  const { month, from_user_id, to_user_id } = settled
  const isPaid = readRepayments(database, bookId, month).some(
    (other) => other.from_user_id === from_user_id || other.to_user_id === to_user_id,
  )
  if (!isPaid) return false

  const { shares } = settlementOf(database, bookId, month)
  const balanceOf = (person: string) => shares.find(({ member }) => member.user_id === person)?.balance ?? 0n
  const amount = BigInt(amount_minor!)
  return -balanceOf(from_user_id) < amount || balanceOf(to_user_id) < amount
}
