import { withEntryNames } from '@/ledger/entry-names'
import { isIncomingLeg, transferRoutes } from '@/ledger/transfer-legs'
import type { TransactionRow } from '@/ledger/types'
import type { Journal } from '../journal/journal'

/**
 * Records for the eye: with the names that their category and account bear now, or bore last, and each transfer once, with
 * both accounts.
 */
export function makeReadable(journal: Journal, rows: TransactionRow[]): TransactionRow[] {
  const named = rows.map(rowNamer(journal))
  const routes = transferRoutes(named)
  const routeOf = ({ batch_id }: TransactionRow) => routes.get(batch_id ?? '')
  return named
    .filter((row) => !isIncomingLeg(row) || !routeOf(row))
    .map((row) => ({ ...row, account_name: routeOf(row) ?? row.account_name }))
}

function rowNamer(journal: Journal) {
  const categories = remember((id) => journal.find('category', id)?.row)
  const accounts = remember((id) => journal.find('account', id)?.row)
  return (row: TransactionRow) => withEntryNames(row, categories(row.category_id), accounts(row.account_id))
}

/** Finds each thing once. */
export function remember<Entry>(find: (id: string) => Entry | undefined) {
  const known = new Map<string, Entry | undefined>()
  return (id?: string | null) => {
    if (!id) return undefined
    if (!known.has(id)) known.set(id, find(id))
    return known.get(id)
  }
}
