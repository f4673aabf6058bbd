// Records as the server names their fields. Amounts are exact in `amount_minor` only.

import type { Right } from './rights'

export type EntryType = 'EXPENSE' | 'INCOME' | 'TRANSFER'
export type BusinessKind =
  | 'STANDARD'
  | 'NORMAL'
  | 'TRANSFER_OUT'
  | 'TRANSFER_IN'
  | 'SETTLEMENT_OUT'
  | 'SETTLEMENT_IN'
  // Paid without an account of the book: it moves no balance.
  | 'SETTLEMENT'
export type SyncState = 'pending' | 'synced'
export type MetadataKind = 'category' | 'account'

export interface TransactionRow {
  id: string
  book_id: string
  type: EntryType
  business_kind?: BusinessKind
  currency?: string
  /** Decimal text in events and payloads, a number in stored rows. */
  amount: string | number
  amount_minor?: number
  trans_date: string
  trans_time?: string
  account_id?: string | null
  account_name?: string | null
  category_id?: string | null
  category_name?: string | null
  category_icon?: string | null
  notes?: string | null
  raw_notes?: string | null
  tag?: string | null
  tags?: string[]
  /** JSON text of a list of receipt addresses. */
  images?: string | null
  source_type?: string | null
  source_ref?: string | null
  batch_id?: string | null
  receipt_item_id?: string | null
  version?: number
  is_deleted?: boolean | number | string
  /** 1 marks an opening balance: it counts in balances, never in months or searches. */
  is_initial?: 0 | 1 | boolean | null
  created_at?: string
  sync_status?: SyncState
  /** The member who recorded it, and how the others see them. Only the server says so. */
  creator_id?: string
  creator_name?: string
  creator_emoji?: string
  /** Only the server says so, too. */
  settlement?: SettledDebt | null
}

/** What one person owed another for a month, which a record says to be paid. */
export interface SettledDebt {
  month: string
  from_user_id: string
  to_user_id: string
  /** All who shared the month. */
  sharers: string[]
}

/** What a queued change of a record carries beside the row: both legs of a transfer. */
export interface TransactionPayload extends TransactionRow {
  related_ids?: string[]
  transfer?: { id: string; account_id: string; account_name?: string | null }
}

export interface CategoryRow {
  id: string
  book_id?: string
  name: string
  type: 'EXPENSE' | 'INCOME'
  icon_key?: string
  sort_order?: number
  is_preset?: 0 | 1
  is_deleted?: boolean | number
  sync_status?: SyncState
}

export interface AccountRow {
  id: string
  book_id?: string
  name: string
  type?: string
  group_type?: string
  sub_title?: string
  card_number?: string
  icon?: string
  sort_order?: number
  currency?: string
  initial_balance?: string | number
  initial_balance_minor?: number
  current_balance?: number
  balance?: number
  is_system?: 0 | 1 | boolean
  /** Marks the usual one in a list to choose from. It is never stored. */
  is_default?: boolean
  is_deleted?: boolean | number
  sync_status?: SyncState
}

/** Who recorded something, as the others see them. */
export type Creator = Pick<TransactionRow, 'creator_id' | 'creator_name' | 'creator_emoji'>

export interface Book {
  id: string
  name: string
  currency: string
  is_default?: 0 | 1 | boolean
  is_shared?: boolean
  member_count?: number
  /** What the person is in the book, and may do there. A list that was copied long ago does not say. */
  role?: string
  rights?: Partial<Record<Right, boolean>>
  transaction_count?: number
  total_expense?: number
  /** All who ever wrote into it, as they are called now: what a record says may be older. */
  creators?: Creator[]
  /** Proves to a server that has lost it whose it was. Only its owner gets this. */
  proof?: string
}

export interface DayGroup {
  date_str: string
  display_date: string
  weekday: string
  total_expense: number
  total_income: number
  items: TransactionRow[]
}

export interface MonthView {
  year_month: string
  total_income: number
  total_expense: number
  balance: number
  coverage: string
  days: DayGroup[]
}
