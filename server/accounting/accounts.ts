/*
 * Joins each live account of a book with its balance, worked out from sums of the book's records.
 * A caller may pass sums it already has, told apart by the COUNTABLE parts.
 */
import type { ProjectedAccount } from '@/ledger/assets/asset-summary'
import type { AccountRow } from '@/ledger/types'
import type { Membership } from '../requests/membership'
import { openJournal, type BookOf } from '../journal/journal'
import type { Database } from '../database/database'
import { shownAmount } from './amounts'
import { COUNTABLE, sumRecords } from './record-sums'
import { balancesOf, type Countable } from './rules'

/** The book's accounts with what is on them now. */
export function listAccounts(
  database: Database,
  book: BookOf & Pick<Membership, 'currency'>,
  records: Countable[] = sumRecords(database, { book: book.id, by: COUNTABLE }),
): (AccountRow & ProjectedAccount)[] {
  const accounts = openJournal(database, book).listLive('account')
  const balances = balancesOf(accounts, records)
  return accounts.map((account) => {
    const balance = balances.get(account.id)!
    // The number is for showing and may be rough for huge sums; the string keeps every minor unit.
    return {
      ...account,
      current_balance: shownAmount(balance, book.currency),
      current_balance_minor: String(balance),
    }
  })
}
