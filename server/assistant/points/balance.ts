import type { Database } from '../../database/database'

/** What someone has left of their points for the assistant. */
export const aiPointsOf = (database: Database, userId: string): number =>
  database.get<{ balance: number }>(
    `SELECT coalesce(sum(amount), 0) AS balance FROM point_entries WHERE user_id = ? AND kind = 'ai_points'`,
    userId,
  )!.balance
