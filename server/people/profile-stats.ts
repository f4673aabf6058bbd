import { longestRun } from '@/ledger/badges/longest-run'
import type { ProfileStats } from '@/protocol/profile-stats'
import { readBadgeProgress } from '../badges/badge-progress'
import type { Database } from '../database/database'
import type { App } from '../requests/routes'

/** What a person has to show for their bookkeeping. Nobody can check in here yet, so that there is nothing to count. */
export function profileStatsRoutes(app: App, database: Database) {
  app.get('/api/user/profile-stats', ({ user, book }): ProfileStats => {
    const daysWithRecords = database.all<{ trans_date: string; count: number }>(
      `SELECT trans_date, count(*) AS count FROM live
       WHERE book_id = ? AND entity_type = 'transaction' AND NOT coalesce(is_initial, 0)
       GROUP BY trans_date ORDER BY trans_date`,
      book.id,
    )
    const days = daysWithRecords.map(({ trans_date }) => trans_date)
    const total_days = days.length
    const total_transactions = daysWithRecords.reduce((total, { count }) => total + count, 0)
    return {
      punch_count: 0,
      streak_days: 0,
      continuous_punch_days: 0,
      has_punched_today: false,
      total_days,
      total_transactions,
      nickname: user.nickname,
      avatar_url: user.avatar_url,
      badge_stats: {
        total_days,
        total_transactions,
        max_streak_days: longestRun(days),
        badge_progress: readBadgeProgress(database, user.id, book, days),
      },
    }
  })
}
