import { WEEK_REWARDS, type WeekReward } from '@/ledger/check-ins'
import type { KnownPoints } from '@/link/points/points'

export interface WeekTile extends WeekReward {
  state: 'reached' | 'next' | 'pending'
}

/** What the first seven days in a row bring, and how far somebody has come. */
export const weekTiles = ({
  // Of an unknown one no day is the next.
  continuous_punch_days: streak = -1,
  has_punched_today,
  week_rewards = WEEK_REWARDS,
}: Pick<KnownPoints, 'continuous_punch_days' | 'has_punched_today' | 'week_rewards'>): WeekTile[] =>
  week_rewards.map((reward) => {
    if (reward.day <= streak) return { ...reward, state: 'reached' }
    const isNext = reward.day === streak + 1 && !has_punched_today
    return { ...reward, state: isNext ? 'next' : 'pending' }
  })
