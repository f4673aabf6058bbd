/*
 * Applies local account changes to the map that the projection passes in. Both functions write
 * into that map but put a new object in place of the old one, and they throw before they write
 * anything.
 */
import type { CheckpointAccount, FinancialCheckpoint, OpeningBalance } from '../checkpoint'
import { readExact } from '../exact-amounts'
import { Failure } from '@/base/failure'
import { isDeletedRow } from '../records'
import type { Totals } from './totals'

type Accounts = Map<string, CheckpointAccount>

/** Lays a local change of an account over the accounts of the checkpoint. */
export function changeAccount(
  accounts: Accounts,
  draft: CheckpointAccount | null,
  references: Totals['references'],
) {
  if (!draft) throw new Failure('账户资料尚待确认')
  const { id } = draft
  const known = accounts.get(id)
  // The opening balance of a known account wins over the draft: with 5000 known and 0 in the
  // draft, 5000 stays. A new account brings its own.
  const initial_balance_minor = known?.initial_balance_minor ?? draft.initial_balance_minor
  if (!isDeletedRow(draft)) {
    accounts.set(id, { ...known, ...draft, initial_balance_minor })
    return
  }
  // The references must already include the local transactions, or an account still in use could
  // go.
  if (readExact(initial_balance_minor ?? 0) !== 0n || references.has(id)) {
    throw new Failure('账户删除仍有财务历史需要核对')
  }
  accounts.delete(id)
}

/** A corrected balance is booked as another opening balance. */
export function changeOpeningBalance(
  accounts: Accounts,
  id: string,
  change: OpeningBalance | null,
  checkpoint: FinancialCheckpoint,
) {
  // A null change fails here too.
  if (change?.adjustment_schema !== 1) throw new Failure('旧余额调整需要核对，暂用历史快照')
  const { currency, result_initial_minor } = change
  const account = accounts.get(id)
  if (!account || currency !== checkpoint.currency || !Number.isSafeInteger(result_initial_minor)) {
    throw new Failure('调账依据不完整，请核对')
  }
  accounts.set(id, { ...account, initial_balance_minor: result_initial_minor })
}
