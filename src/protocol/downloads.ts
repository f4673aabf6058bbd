import { Type, type Static } from 'typebox'
import type { BudgetConfig, CheckpointAccount, FinancialFact } from '@/ledger/checkpoint'
import type { TransactionRow } from '@/ledger/types'

/** Asks for the first page of a download, or, with the cursor of the last one, for the next. */
export type DownloadQuestion = Static<typeof DownloadQuestion>
export const DownloadQuestion = Type.Object({
  cursor: Type.Optional(Type.String()),
  limit: Type.Optional(Type.Integer()),
})

/** One page of a book's live rows, as they stood at `anchor_seq`. */
export interface BootstrapPage {
  book_id: string
  snapshot_id: string
  anchor_seq: number
  observed_seq: number
  rows: TransactionRow[]
  has_more: boolean
  next_cursor?: string | null
  /** As in the feed. */
  past?: string
}

/** One page of all that the balances and budgets of a book follow from. */
export interface FinancialCheckpointPage {
  book_id: string
  snapshot_id: string
  seq: number
  currency: string
  /** How many rows all pages hold together. */
  total: number
  rows: CheckpointRow[]
  has_more: boolean
  next_cursor?: string | null
  budget_schema?: number
  /** Names the content, so that an unchanged checkpoint is not sent again. */
  checkpoint_validator?: string | null
  /** On the first page only. */
  accounts?: CheckpointAccount[]
  budget_config?: BudgetConfig
}

export type CheckpointRow = FinancialFact & { version: number }
