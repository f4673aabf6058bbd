import type { BadgeProgress } from '@/ledger/badges/badge-progress'

/** How steadily someone keeps the books. */
export interface ProfileStats {
  /** Check-ins, and how many days in a row there were some. */
  punch_count: number
  streak_days: number
  continuous_punch_days: number
  has_punched_today: boolean
  total_days: number
  total_transactions: number
  nickname?: string | null
  avatar_url?: string | null
  badge_stats: {
    total_days: number
    total_transactions: number
    max_streak_days: number
    /** Only of the badges that a device can't judge by its records. */
    badge_progress?: Record<string, BadgeProgress>
  }
}
