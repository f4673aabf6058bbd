import type { AccountRow, CategoryRow, TransactionRow } from './types'

/**
 * A record tells the names of its category and account itself, for screens that don't have the lists of its book. What
 * the lists no longer know keeps the name that it had.
 */
export const withEntryNames = <Row extends TransactionRow>(
  row: Row,
  category?: Pick<CategoryRow, 'name' | 'icon_key'>,
  account?: Pick<AccountRow, 'name'>,
): Row => ({
  ...row,
  ...(category && { category_name: category.name, category_icon: category.icon_key }),
  ...(account && { account_name: account.name }),
})
