import type { TransactionRow } from '../types'

const TRANSFER_DIRECTIONS: Record<string, 1 | -1> = {
  TRANSFER_OUT: -1,
  SETTLEMENT_OUT: -1,
  TRANSFER_IN: 1,
  SETTLEMENT_IN: 1,
}

/** Whether a record adds to its account or takes from it. An old settlement may not say. */
export function postingDirection({
  type,
  business_kind,
}: Pick<TransactionRow, 'type' | 'business_kind'>): 1 | -1 | 0 {
  if (type === 'EXPENSE') return -1
  if (type === 'INCOME') return 1
  return TRANSFER_DIRECTIONS[business_kind ?? ''] ?? 0
}
