/** Where somebody stands with the daily check-in. */
export interface PointsCenter {
  /** The balance. */
  points: number
  has_punched_today: boolean
  /** How many days in a row. */
  continuous_punch_days: number
}
