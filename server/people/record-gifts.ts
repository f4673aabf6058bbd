import { formatLocalDate } from '@/ledger/calendar'
import type { Database } from '../database/database'
import { bookPoints } from './points'

/** Whether an expense or income of theirs has reached the server today. */
export const hasRecordedToday = (database: Database, userId: string) =>
  Boolean(database.get('SELECT 1 FROM record_gifts WHERE user_id = ? AND day = ?', userId, formatLocalDate()))

/** The first expense or income of each day is worth a point. Call it within the transaction that books the record. */
export function rewardRecord(database: Database, userId: string) {
  if (hasRecordedToday(database, userId)) return
  database.run('INSERT INTO record_gifts VALUES (?, ?)', userId, formatLocalDate())
  bookPoints(database, userId, { points: 1, reason: '每日记录 1 笔收支' })
}
