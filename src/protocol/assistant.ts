import { Type, type Static } from 'typebox'
import type { AIQuickChip } from '@/ledger/assistant/prompt-suggestions'
import type { CategoryRow } from '@/ledger/types'
import { Id } from './fields'

// What travels between the chat and the server.

/** Each person has one conversation in each book. It begins with their first message. */
export interface AiChatSession {
  id: string
  book_id: string
}

/** Without a session, the person's conversation in the book. */
export type ChatHistoryQuestion = Static<typeof ChatHistoryQuestion>
export const ChatHistoryQuestion = Type.Object({ session_id: Type.Optional(Type.String()) })

/** Sent again with the same `message_id`, a message gets the same answer. */
export type AiChatRequest = Static<typeof AiChatRequest>
export const AiChatRequest = Type.Object({
  /** The address names it, too. */
  book_id: Type.Optional(Type.String()),
  session_id: Type.Optional(Type.String()),
  message_id: Id,
  content: Type.String({ pattern: '\\S', maxLength: 2000, otherwise: '请写下 1–2000 字的内容' }),
})

/** The answer arrives as a stream of events: some `delta`, then one `result` or `error`. */
export interface AiChatEvents {
  /** The whole answer as far as it is written. */
  delta: { preview: string }
  result: AiChatResult
  error: { detail: string | { code: string; message: string }; status: number }
}

export type AiChatResult = AiChatMessage & { session_id: string; balance_points: number }

export type AiChatCommit = Static<typeof AiChatCommit>
export const AiChatCommit = Type.Object({ message_id: Id })

export interface AiChatCommitted {
  transaction_id: string
}

export interface AiQuota {
  balance_points: number
}

/** Each `variant` is another page of what the assistant suggests for the book, round and round. */
export type AiPromptsQuestion = Static<typeof AiPromptsQuestion>
export const AiPromptsQuestion = Type.Object({
  book_id: Type.Optional(Type.String()),
  variant: Type.Optional(Type.Integer({ minimum: 0 })),
})

export interface AiPrompts {
  quick_chips: AIQuickChip[]
}

/** How someone wants to be answered, whatever book is open. */
export interface AiAssistantSettings {
  /** Empty where the default holds. */
  custom_prompt: string
  default_prompt: string
  using_system_default: boolean
  examples: { name: string; prompt: string }[]
  /** Only a model follows prompts. Without one the rules answer. */
  has_model: boolean
  /** Operators keep everybody from asking models, and the rules answer meanwhile. */
  is_paused: boolean
}

export type AiPromptChoice = Static<typeof AiPromptChoice>
export const AiPromptChoice = Type.Object({
  custom_prompt: Type.String({ pattern: '^[^\\0]*$', maxLength: 2000, otherwise: '提示词最多 2000 字' }),
})

export type AiChatMessage = {
  /** Of a person's message, what their device called it; of an answer, what a commit names. */
  id: string
  role: 'user' | 'assistant'
  /** A person's own words, or an answer in the few marks that the chat draws. */
  content: string
  card_status?: 'COMMITTED'
  /** The answer whose card this one puts right. That one can no longer be booked. */
  replaces?: string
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
