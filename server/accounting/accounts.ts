import type { AccountRow } from '@/ledger/types'
import { openJournal } from '../books/journal'
import type { Database } from '../database/database'
import { showExact } from './amounts'
import { sumRecords } from './record-sums'
import { balancesOf } from './rules'

/** The book's accounts with what is on them now. */
export function listAccounts(database: Database, book: { id: string; currency: string }): AccountRow[] {
  const accounts = openJournal(database, book.id).listLive('account')
  const balances = balancesOf(accounts, sumRecords(database, book.id))
  return accounts.map((account) => ({
    ...account,
    current_balance: showExact(balances.get(account.id)!, book.currency),
  }))
}
