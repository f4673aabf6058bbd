/** What a day in a row of check-ins is worth. */
export interface WeekReward {
  /** Which day in a row it is, from 1. */
  day: number
  points: number
  label: string
}

/** From the last one on it stays the same. */
export const WEEK_REWARDS: WeekReward[] = [5, 5, 6, 7, 7, 7, 7].map((points, index) => ({
  day: index + 1,
  points,
  label: `+${points}`,
}))

/** What it costs to make up a missed day without a card. */
export const MAKEUP_POINTS = 200
