import { canonicalJson } from '@/base/canonical-json'
import type { AccountRow } from '@/ledger/types'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'

/** Whether a decision made on one holds for the other: whatever else is recorded in the book doesn't matter to it. */
export const isSameState = (one: RecoverySnapshot, other: RecoverySnapshot) => textOf(one) === textOf(other)

const textOf = ({ capabilities, transactions, missing_ids, accounts, categories }: RecoverySnapshot) =>
  canonicalJson({
    capabilities,
    transactions: byId(transactions),
    missing_ids: [...missing_ids].sort(),
    accounts: byId(accounts).map(withoutBalance),
    categories: byId(categories),
  })

const byId = <T extends { id: string }>(list: T[]) => [...list].sort((a, b) => (a.id < b.id ? -1 : 1))

/** Every record changes one. */
const withoutBalance = (account: AccountRow) =>
  Object.fromEntries(Object.entries(account).filter(([field]) => !field.includes('balance')))
