import { canonicalJson } from '@/base/canonical-json'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'

/** Whether the server says the same in both, in whatever order it lists it. */
export const isSameState = (one: RecoverySnapshot, other: RecoverySnapshot) => textOf(one) === textOf(other)

const textOf = (snapshot: RecoverySnapshot) =>
  canonicalJson({
    ...snapshot,
    transactions: byId(snapshot.transactions),
    accounts: byId(snapshot.accounts),
    categories: byId(snapshot.categories),
    missing_ids: [...snapshot.missing_ids].sort(),
  })

const byId = <T extends { id: string }>(list: T[]) => [...list].sort((a, b) => (a.id < b.id ? -1 : 1))
