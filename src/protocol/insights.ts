/** How the month goes in a book. Amounts are in the main unit of its currency, unless their name says `minor`. */
export interface SpendingInsights {
  /** What a day of the month has cost on average. */
  spending_velocity_daily?: number
  /** What was spent so far, and what the rest of the month usually costs. */
  projected_month_total?: number
  /** What a month usually costs, if the book knows former ones. */
  usual_month_total?: number
  /** The month has no records yet: these are the figures of the last one that has some. */
  is_fallback?: boolean
  /** Says so to the person. */
  fallback_note?: string
  /** One of each kind that has figures. */
  items: InsightNote[]
}

export type InsightKind = 'SPENDING_CHANGE' | 'CASH_FLOW' | 'CATEGORY_SPENDING'

export interface InsightNote {
  id: string
  /** A later server may know further kinds. */
  kind: InsightKind | (string & {})
  title?: string
  body?: string
  metrics?: {
    /** `expense_total` comes with `current_minor`, `cash_flow` with `current_expense_minor`. */
    metric?: string
    current_minor?: number
    current_expense_minor?: number
    category_name?: string
  }
}
