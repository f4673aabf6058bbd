import { Type, type Static } from 'typebox'
import type { Guarded } from './guarded'

export type CockpitQuestion = Static<typeof CockpitQuestion>
export const CockpitQuestion = Type.Object({
  time_range: Type.Enum(['today', 'week', 'month', 'quarter', 'year', 'all'], { otherwise: '统计周期无效' }),
  currency: Type.Optional(Type.String()),
  /** Without one, all books. */
  book_id: Type.Optional(Type.String()),
})

/** Where the money of one book or of all books went, in one currency. */
export interface CockpitReport extends Partial<CockpitDetails> {
  report_currency: string
  available_currencies: string[]
  metrics: CockpitMetrics
}

export interface CockpitMetrics {
  is_masked: boolean
  net_pool: Guarded
  coverage_ratio: Guarded
  total_turnover: Guarded
  total_income: Guarded
  total_expense: Guarded
  /** Of one expense on average. */
  atv: Guarded
  daily_expense_avg: Guarded
  high_value_tx_count: Guarded
  total_transactions: number
  active_books: number
  total_books: number
  total_users: number
  db_size_kb: number
}

/** What the household's server is, and where. */
export interface ServerFacts {
  version_name: string
  version_code: number
  node_version: string
  /** What answers the requests. */
  framework: string
  database_path: string
  /** Where it listens. */
  address?: string
  port?: number
  /** Under which other devices open it. */
  public_url?: string
}

/** Sent only while the figures are unlocked. */
export interface CockpitDetails {
  liquidity_health: {
    coverage_status: 'HEALTHY' | 'ADEQUATE' | 'DEFICIT'
    coverage_ratio: number
    savings_rate: number
    daily_expense_avg: number
    active_books_ratio: number
    high_value_tx_count: number
  }
  monthly_trend: { month: string; income: number; expense: number; balance: number; savings_rate: number }[]
  category_breakdown: { name: string; count: number; amount: number; percentage: number }[]
  /** By day: how many records, and the net amount. */
  heatmap_365: Record<string, { c: number; n: number }>
  hourly_distribution: HourOfRecords[]
  channel_breakdown: PaymentChannelRow[]
  recent_events: CockpitEvent[]
}

export interface HourOfRecords {
  hour: number
  hour_str: string
  count: number
  amount: number
  is_late_night: boolean
}

/** An account through which money was spent. */
export interface PaymentChannelRow {
  channel_key: string
  book_id: string
  account_id: string
  name: string
  icon: string
  book_name: string
  owner_masked: string
  count: number
  percentage: number
  amount: number
  /** Of an account that is still there. */
  balance?: number
}

export interface CockpitEvent {
  id: string
  type: string
  amount: number
  time: string
  user_masked: string
  category: string
  account_name: string
  account_icon: string
  notes: string
  is_high_value: boolean
}
