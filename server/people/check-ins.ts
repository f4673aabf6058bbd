import { formatLocalDate } from '@/ledger/calendar'
import { addDays } from '@/ledger/dates'
import type { Database } from '../database/database'

/** The days on which someone has checked in, with those that were made up. */
export const checkInDays = (database: Database, userId: string): string[] =>
  database
    .all<{ day: string }>('SELECT day FROM check_ins WHERE user_id = ? ORDER BY day', userId)
    .map(({ day }) => day)

export function checkInsOf(database: Database, userId: string) {
  const days = new Set(checkInDays(database, userId))
  const today = formatLocalDate()
  const has_punched_today = days.has(today)
  return {
    punch_count: days.size,
    // A streak lasts until a whole day has passed without a check-in.
    continuous_punch_days: streakUntil(has_punched_today ? today : addDays(today, -1), days),
    has_punched_today,
  }
}

function streakUntil(day: string, days: Set<string>) {
  let streak = 0
  while (days.has(addDays(day, -streak))) streak++
  return streak
}

export const addCheckIn = (database: Database, userId: string, day: string) =>
  database.run('INSERT INTO check_ins (user_id, day) VALUES (?, ?)', userId, day)
