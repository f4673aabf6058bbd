import type { EntryFields } from '@/ledger/entry-fields'
import type { TransactionPayload } from '@/ledger/types'

/** What an outbox event carries, by the entity it changes. */
export interface OutboxPayloads {
  /**
   * `CREATE`: the whole record; for a transfer the outgoing leg with `transfer` and `related_ids`.
   * `UPDATE`: the changed fields, which the store completes to the whole record, with the version before the change.
   * `DELETE`: the record as the caller knew it.
   */
  transaction: TransactionPayload
  category: EntryChange
  account: EntryChange
  account_adjust: BalanceAdjustment
}

/** A change of one category or account, or of the order of several. */
export interface EntryChange {
  id: string
  book_id: string
  /** The new values of a `CREATE` or `UPDATE`. */
  data?: EntryFields
  /** The values that the person saw, for each field of `data`; a `DELETE` names all that can be edited. */
  base?: EntryFields
  /** A new order; `id` is then its first entry. */
  orders?: EntryOrder[]
}

export interface EntryOrder {
  id: string
  sort_order: number
  base_sort_order: number
}

/** Sets an account to the balance that the person counted. */
export interface BalanceAdjustment {
  account_id: string
  book_id: string
  adjustment_schema: 1
  currency: string
  /** Decimal text. */
  new_balance: string
  new_balance_minor: number
  /** The balance that the person saw. */
  expected_balance_minor: number
  /** The opening balance under that balance, and the one that makes the new balance true. */
  expected_initial_minor: number
  result_initial_minor: number
  remark: string
}
