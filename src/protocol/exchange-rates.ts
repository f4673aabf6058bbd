export interface ExchangeRatesReply {
  success: boolean
  /** Units of each currency for 1 CNY. */
  rates: Record<string, number>
  /** `offline_benchmark` for those that are built in. */
  source?: string
  /** When they were of, in words. */
  updated_at?: string
}
