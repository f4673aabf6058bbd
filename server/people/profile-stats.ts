import type { ProfileStats } from '@/protocol/profile-stats'
import type { Database } from '../database/database'
import type { App } from '../requests/routes'

const DAY_MS = 24 * 60 * 60_000

/** What a person has to show for their bookkeeping. Nobody can check in here yet, so that there is nothing to count. */
export function profileStatsRoutes(app: App, database: Database) {
  app.get('/api/user/profile-stats', ({ user, book }): ProfileStats => {
    const days = database.all<{ trans_date: string; count: number }>(
      `SELECT trans_date, count(*) AS count FROM live
       WHERE book_id = ? AND entity_type = 'transaction' AND NOT coalesce(is_initial, 0)
       GROUP BY trans_date ORDER BY trans_date`,
      book.id,
    )
    const total_days = days.length
    const total_transactions = days.reduce((total, { count }) => total + count, 0)
    const max_streak_days = longestRun(days.map(({ trans_date }) => trans_date))
    return {
      punch_count: 0,
      streak_days: 0,
      continuous_punch_days: 0,
      has_punched_today: false,
      total_days,
      total_transactions,
      nickname: user.nickname,
      avatar_url: user.avatar_url,
      badge_stats: { total_days, total_transactions, max_streak_days },
    }
  })
}

/** The most days in a row among days in their order. */
export function longestRun(days: string[]): number {
  let longest = 0
  let run = 0
  let expected = 0
  for (const day of days.map(Date.parse)) {
    run = day === expected ? run + 1 : 1
    longest = Math.max(longest, run)
    expected = day + DAY_MS
  }
  return longest
}
