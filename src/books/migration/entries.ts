/*
 * Turns cached categories and accounts into one common shape, so that the migration page can list
 * either kind in the same way. Each entry carries its original row and two short facts, one for
 * the list and one for the chosen item.
 */
import { moneyWithSign } from '@/ledger/money-text'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { listAccountsWithBalance } from '@/link/assets/account-figures'
import { getCurrentBookCurrency } from '@/link/books/books'
import { getCachedCategories } from '@/link/metadata/entry-metadata'
import type { Kind } from './texts'

/** A category or an account that can be chosen. */
export interface Entry {
  id: string
  name: string
  category?: CategoryRow
  account?: AccountRow
  /** What to know of it while one chooses, and once it is chosen. */
  fact: string
  chosenFact: string
}

export const listEntries = (kind: Kind): Entry[] => (kind === 'category' ? listCategories() : listAccounts())

const listCategories = () =>
  [...getCachedCategories('EXPENSE'), ...getCachedCategories('INCOME')].map((category): Entry => {
    const type = category.type === 'INCOME' ? '收入' : '支出'
    // An expense category reads 支出 in the list and 支出分类 once chosen.
    return { id: category.id, name: category.name, category, fact: type, chosenFact: `${type}分类` }
  })

function listAccounts() {
  // One currency serves for all balances, that of the current book.
  const currency = getCurrentBookCurrency()
  return listAccountsWithBalance().map((account): Entry => {
    const balance = moneyWithSign(account.current_balance, currency)
    const { id, name } = account
    return { id, name, account, fact: `余额: ${balance}`, chosenFact: `当前余额: ${balance}` }
  })
}
