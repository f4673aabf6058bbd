/** That an account was set to a counted balance, kept for looking it up. */
export interface AdjustmentLog {
  /** The request that did it. */
  id: string
  book_id: string
  account_id: string
  currency: string
  previous_balance: string
  previous_balance_minor: number
  new_balance: string
  new_balance_minor: number
  diff_amount: string
  diff_amount_minor: number
  remark: string
  created_at: string
}

/** The newest come first. */
export interface AdjustmentLogs {
  items: AdjustmentLog[]
}
