import type { AccountRow } from '@/ledger/types'
import { getCachedAccounts } from '../metadata/entry-metadata'
import { getAssetsSummarySnapshot } from './asset-views'

/** The accounts of the book with the asset page's figures: the list knows nothing yet of records that wait to be sent. */
export function listAccountsWithBalance(): AccountRow[] {
  const known = new Map(
    getAssetsSummarySnapshot()?.groups.flatMap(({ items }) =>
      items.map((item) => [item.id, item.current_balance]),
    ),
  )
  return getCachedAccounts().map((account) => ({
    ...account,
    current_balance: known.get(account.id) ?? account.current_balance,
  }))
}
