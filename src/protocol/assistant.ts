import type { CategoryRow } from '@/ledger/types'

// What travels between the chat and the server.

export type AiChatMessage = {
  /** Of a person's message, what their device called it; of an answer, what a commit names. */
  id: string
  role: 'user' | 'assistant'
  /** A person's own words, or an answer in the few marks that the chat draws. */
  content: string
  card_status?: 'COMMITTED'
  committed_transaction_id?: string
  points_deducted?: number
  tokens_prompt?: number
  tokens_completion?: number
  created_at: string
} & (AiChatCard | { card_type?: undefined; card_data?: undefined })

/** What an answer shows beside its words. Amounts are in the main unit of the card's currency. */
export type AiChatCard =
  | { card_type: 'TRANSACTION_DRAFT'; card_data: SentenceDraft }
  | { card_type: 'TRANSACTION_DRAFTS'; card_data: DraftList }
  | { card_type: 'FINANCIAL_REPORT'; card_data: FinancialReport }
  | { card_type: 'ITEM_PROFIT'; card_data: ItemProfit }

/** A record that was understood from a sentence and that nobody has booked yet. */
export interface SentenceDraft {
  type: CategoryRow['type']
  currency: string
  amount: number
  amount_minor: number
  trans_date: string
  trans_time?: string
  category_id: string | null
  category_name?: string
  category_icon?: string
  /** The account on which it will be booked. Without one the book has none for everyday money. */
  account_id: string | null
  account_name?: string
  notes: string
  tags?: string[]
  /** Where the money went, if the sentence says so. */
  merchant?: string
  /** What the person should look at before booking, each in a short sentence. */
  ambiguities: string[]
}

/** Several records of one sentence, which are checked line by line before they are booked together. */
export interface DraftList {
  sentence: string
  drafts: SentenceDraft[]
}

interface Card {
  currency: string
  /** Messages that the person can send with a tap. */
  suggested_replies?: string[]
}

/** A month, alone or beside the same month a year ago. What can't be reckoned is left out. */
export interface FinancialReport extends Card {
  title?: string
  month: string
  mode?: 'COMPARISON'
  total_expense: number
  total_income: number
  /** Records of the month. */
  tx_count: number
  /** The category that cost most. */
  top_category?: string
  /** Both need an income. */
  health_score?: number
  savings_rate?: number
  /** This year less last year, with COMPARISON only. A change from nothing has no percentage. */
  expense_diff?: number
  income_diff?: number
  expense_diff_pct?: number
  income_diff_pct?: number
  payment_methods: PaymentMethod[]
  advice: string
  /** Questions that lead on, to be sent with a tap. */
  follow_ups: string[]
}

export interface PaymentMethod {
  name: string
  amount: number
  /** With COMPARISON only. */
  diff?: number
}

/** What an item, or a small business, cost and brought in. */
export interface ItemProfit extends Card {
  entity?: string
  target_period: string
  total_cost: number
  cost_count: number
  total_revenue: number
  revenue_count: number
  net_profit: number
  /** In percent of the revenue; without one there is none. */
  profit_margin?: number
  monthly_breakdown: MonthlyProfit[]
  clarification_question?: string
}

export interface MonthlyProfit {
  month: string
  cost: number
  revenue: number
  profit: number
}
