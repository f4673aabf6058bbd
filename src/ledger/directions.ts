import type { CategoryRow } from './types'

/** What files say of where money went. To a bank, 贷 is what it owes its customer. */
export const DIRECTIONS: ReadonlyMap<string, CategoryRow['type']> = new Map([
  ...['INCOME', '收入', '收', '贷', '贷方'].map((word) => [word, 'INCOME'] as const),
  ...['EXPENSE', '支出', '支', '借', '借方'].map((word) => [word, 'EXPENSE'] as const),
])
