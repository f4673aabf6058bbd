import type { TransactionPayload } from './types'

// A change made on this device, from then on until the server has taken it.

export type OutboxAction = 'CREATE' | 'UPDATE' | 'DELETE'

/** What an event carries, by the kind of thing that it changes. */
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

export type OutboxEntity = keyof OutboxPayloads

/** An event as the server gets it. */
export type PushedEvent<Entity extends OutboxEntity = OutboxEntity> = {
  [Kind in Entity]: {
    /** Names the change, here and on the server. */
    sync_id: string
    action: OutboxAction
    entity_type: Kind
    payload: OutboxPayloads[Kind]
    client_timestamp: number
  }
}[Entity]

export type OutboxEvent<Entity extends OutboxEntity = OutboxEntity> = PushedEvent<Entity> & {
  book_id: string
  retry_count: number
  state: 'PENDING' | 'REJECTED'
  local_seq?: number
  /** The change of a record as the person made it, before the store merged it into a row. Older events lack it. */
  intent?: Partial<TransactionPayload>
  dispatch?: { id: string; started_at: number }
  rejection?: { sync_id: string; code: string; message: string }
  /** Set on the caller's event when an automatic record was already there. */
  replayed?: boolean
}

export type EntryFields = Record<string, string | number>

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
  /** Events of older builds lack it, and are not booked. */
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
