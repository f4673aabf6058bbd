import { pointsForCost } from '@/ledger/assistant/pricing'
import type { Database } from '../../database/database'
import { bookPoints, pointsOf } from '../../people/points'
import type { Call } from '../model/ask-model'

/** What someone has left of their points for the assistant. */
export const aiPointsOf = (database: Database, userId: string) => pointsOf(database, userId, 'ai_points')

/**
 * Takes the points for an answer that a model has given with these calls, and tells how many. Nobody gets below zero. Call it
 * within the transaction that keeps the answer.
 */
export function chargeAnswer(database: Database, userId: string, calls: Call[], reason: string): number {
  const cost = pointsForCost(calls.reduce((sum, { cost_cny }) => sum + cost_cny, 0))
  const points = Math.min(cost, Math.max(0, aiPointsOf(database, userId)))
  bookPoints(database, userId, { ai_points: -points, reason })
  const last = calls.at(-1)
  if (last) database.run('UPDATE ai_calls SET points_deducted = ? WHERE id = ?', points, last.id)
  return points
}
