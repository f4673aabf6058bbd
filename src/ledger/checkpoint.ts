import type { OutboxEvent } from './outbox-event'
import type { AccountRow, CategoryRow, EntryType, TransactionRow } from './types'

/**
 * All that the server knows of a book's money at one moment of its sequence. Balances and budgets are worked out from
 * it, with the local changes that it does not hold yet laid over it.
 */
export interface FinancialCheckpoint {
  book_id: string
  snapshot_id: string
  seq: number
  currency: string
  /** How many rows make it complete. */
  total: number
  saved_at: number
  accounts: CheckpointAccount[]
  rows: FinancialFact[]
  /** 1 when the rows and `budget_config` suffice for budgets. */
  budget_schema?: number
  budget_config?: BudgetConfig
  /** Lets the server answer that nothing has changed. */
  checkpoint_validator?: string | null
}

/** `initial_balance_minor` is a whole number, as text when it may be large. */
export type CheckpointAccount = Omit<AccountRow, 'initial_balance_minor'> & {
  initial_balance_minor?: number | string
}

export interface FinancialFact {
  id: string
  book_id: string
  currency: string
  type: EntryType
  amount_minor: number
  trans_date: string
  account_id?: string | null
  category_id?: string | null
  is_initial?: TransactionRow['is_initial']
  is_deleted?: TransactionRow['is_deleted']
  /** What the record adds to the balance of each account, in minor units. */
  posting_effects: Record<string, number | string>
}

/** What a day added to the accounts. */
export type Posting = Pick<FinancialFact, 'trans_date' | 'posting_effects'>

export interface BudgetConfig {
  version: number
  categories: CategoryRow[]
  budgets: BudgetRow[]
  adjustments: BudgetAdjustment[]
}

export interface BudgetRow {
  id: string
  book_id: string
  period_type: 'MONTH' | 'YEAR'
  year: number
  month: number | null
  /** Null for the budget of everything. */
  category_id: string | null
  amount_minor: number
  adjusted_minor: number
}

/** An amount added to a budget later; `adjusted_minor` of the budget holds their sum. */
export interface BudgetAdjustment {
  id: string
  budget_id: string
  delta_minor: number
  reason?: string | null
  created_at?: string | null
}

/** The local state that is laid over a checkpoint. */
export interface ProjectionInputs {
  intents: ProjectionIntent[]
  events: OutboxEvent[]
  /** The checkpoint that the store holds as the book's newest. */
  checkpointId?: string
  /** The sequence that a checkpoint must have reached to be used. */
  requiredSeq: number
  /** The same for budgets, which can't go on from a checkpoint that lacks a change of theirs. */
  requiredBudgetSeq?: number
  /** The changes booked by the server, by the key of their intent. */
  settled?: Record<string, string>
}

/** What a local change leaves of a record, category or account; without a row it is gone. */
export type ProjectionIntent =
  | Intent<'transaction', TransactionRow>
  | Intent<'account', CheckpointAccount>
  | Intent<'category', CategoryRow>
  | Intent<'account_adjust', OpeningBalance>

interface Intent<Kind, Row> {
  kind: Kind
  id: string
  row: Row | null
  sync_id?: string
  acked?: boolean
  rejected?: boolean
  /** The server's change that left it so. Missing as long as only this device has told of it. */
  seq?: number
}

export interface OpeningBalance {
  adjustment_schema: number
  currency: string
  result_initial_minor: number
}
