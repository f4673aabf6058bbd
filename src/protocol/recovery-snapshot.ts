import { Type, type Static } from 'typebox'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'

const Ids = Type.Array(Type.String(), { maxItems: 200, otherwise: '每次最多核对 200 笔流水' })

/** Asks how records stand on the server, and whether batches are still free. */
export type RecoveryQuestion = Static<typeof RecoveryQuestion>
export const RecoveryQuestion = Type.Object({
  book_id: Type.Optional(Type.String()),
  transaction_ids: Ids,
  batch_ids: Type.Optional(Ids),
})

/** The records in question as they are on the server, with the book around them. */
export interface RecoverySnapshot {
  book: { id: string; currency?: string; name?: string }
  capabilities: Capabilities
  /** Deleted rows are among them, marked as such. */
  transactions: TransactionRow[]
  missing_ids: string[]
  accounts: AccountRow[]
  categories: CategoryRow[]
  latest_seq: number
  batch_checks?: { id: string; available: boolean }[]
  /** 1 when the server checks the tags of transfers, and the links of receipts. */
  transfer_metadata_version?: number
  receipt_metadata_version?: number
}

/** What a person may do in a book. */
export interface Capabilities {
  view: boolean
  add?: boolean
  edit: boolean
  delete: boolean
  view_attachments?: boolean
}
