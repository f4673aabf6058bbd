/** How the income or the expenses of a period are spread over its categories and its days. */
export interface AnalyticsReport {
  total_amount: number
  /** What to compare each point of the trend with. */
  avg_amount: number
  ranking: {
    category_id: string
    category_name: string
    icon_key: string
    total_amount: number
    percentage: number
  }[]
  /** `full_date` is an hour (`YYYY-MM-DD HH:00`), a day or a month. */
  trend: { amount: number; date_label: string; full_date: string }[]
}
