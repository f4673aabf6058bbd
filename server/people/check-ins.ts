import { formatLocalDate } from '@/ledger/calendar'
import { addDays } from '@/ledger/dates'
import type { Database } from '../database/database'
import type { Household } from '../household'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { bookPoints, pointsOf } from './points'

/** For the first days of a streak, and for each day after them. */
const GIFTS = [5, 5, 6, 7]

export function checkInRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/points/center', {}, ({ user }) => {
    const { has_punched_today, continuous_punch_days } = checkInsOf(database, user.id)
    return {
      data: { points: pointsOf(database, user.id, 'points'), has_punched_today, continuous_punch_days },
    }
  })

  serve(app, 'POST /api/points/sign-in', {}, ({ user }) =>
    database.transaction(() => {
      const { has_punched_today, continuous_punch_days } = checkInsOf(database, user.id)
      if (has_punched_today) throw new Refusal(409, '今天已打卡，明天再来吧')
      const streak = continuous_punch_days + 1
      const points = GIFTS[Math.min(streak, GIFTS.length) - 1]!
      database.run('INSERT INTO check_ins VALUES (?, ?, ?)', user.id, formatLocalDate(), streak)
      bookPoints(database, user.id, { points, reason: '每日签到' })
      return { message: `打卡成功，获得 ${points} 积分！已连续打卡 ${streak} 天` }
    }),
  )
}

/** A streak lasts until a whole day has passed without a check-in. */
export function checkInsOf(database: Database, userId: string) {
  const today = formatLocalDate()
  const last = database.get<{ day: string; streak: number }>(
    'SELECT day, streak FROM check_ins WHERE user_id = ? AND day BETWEEN ? AND ? ORDER BY day DESC',
    userId,
    addDays(today, -1),
    today,
  )
  const { count } = database.get<{ count: number }>(
    'SELECT count(*) AS count FROM check_ins WHERE user_id = ?',
    userId,
  )!
  return {
    punch_count: count,
    continuous_punch_days: last?.streak ?? 0,
    has_punched_today: last?.day === today,
  }
}
