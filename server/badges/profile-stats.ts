import { longestRun } from '@/ledger/badges/longest-run'
import { countRecords } from '../accounting/record-sums'
import { readBadgeProgress } from './badge-progress'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { checkInsOf } from '../people/check-ins'

/** What a person has to show for their bookkeeping. */
export function profileStatsRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/user/profile-stats', { needs: 'view' }, ({ user, book }) => {
    const daysWithRecords = database.all<{ trans_date: string; count: number }>(
      `SELECT trans_date, count(*) AS count FROM live
       WHERE book_id = ? AND entity_type = 'transaction' AND NOT coalesce(is_initial, 0)
       GROUP BY trans_date ORDER BY trans_date`,
      book.id,
    )
    const days = daysWithRecords.map(({ trans_date }) => trans_date)
    const total_days = days.length
    const total_transactions = countRecords(daysWithRecords)
    const checkIns = checkInsOf(database, user.id)
    return {
      ...checkIns,
      streak_days: checkIns.continuous_punch_days,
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
