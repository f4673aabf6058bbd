import type { Database } from '../database/database'

export interface Points {
  points?: number
  ai_points?: number
  /** Cards that make up a missed check-in. */
  makeup_cards?: number
}

const KINDS = ['points', 'ai_points', 'makeup_cards'] as const

/** What someone has left. Those for the assistant are counted apart, and so are cards. */
export const pointsOf = (database: Database, userId: string, kind: (typeof KINDS)[number]): number =>
  database.get<{ balance: number }>(
    'SELECT coalesce(sum(amount), 0) AS balance FROM point_entries WHERE user_id = ? AND kind = ?',
    userId,
    kind,
  )!.balance

/** Gives points, or takes them with a negative amount. Call it within the transaction of what they are for. */
export function bookPoints(database: Database, userId: string, booking: Points & { reason: string }) {
  for (const kind of KINDS) {
    const amount = booking[kind]
    if (!amount) continue
    database.run(
      'INSERT INTO point_entries (user_id, kind, amount, reason, created_at) VALUES (?, ?, ?, ?, ?)',
      userId,
      kind,
      amount,
      booking.reason,
      new Date().toISOString(),
    )
  }
}
