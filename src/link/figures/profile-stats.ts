import { formatLocalDate } from '@/ledger/calendar'
import { getUserKey } from '@/platform/app-storage'
import type { ProfileStats } from '@/protocol/profile-stats'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { listAllRows } from '@/storage/views'
import { hasStoredUser } from '../login/credentials'
import { readCopy, writeCopy } from '../copies/local-copies'
import { isCheckInMarked, markCheckIn } from '../points/check-in-marks'
import { ask } from '../requests/ask'

export interface DatedStats extends ProfileStats {
  /** The day on which this device received the figures. */
  punch_status_date?: string
}

const NONE: ProfileStats = {
  punch_count: 0,
  streak_days: 0,
  continuous_punch_days: 0,
  total_days: 0,
  total_transactions: 0,
  has_punched_today: false,
  badge_stats: { total_days: 0, total_transactions: 0, max_streak_days: 0 },
}

const statsKey = ({ userId, bookId }: SessionIdentity) => `cq_profile_stats_${userId}:b:${bookId}`
const countKey = (userId: string) => `cq_punch_count_${userId}`
const streakKey = (userId: string) => `cq_continuous_punch_days_${userId}`

/** The figures of the active book as they last came, or nothing. */
export const getProfileStatsCopy = () => readCopy<Partial<DatedStats>>(statsKey(captureIdentity()))

export const keepBadgeStats = (badge_stats: ProfileStats['badge_stats']) =>
  writeCopy(statsKey(captureIdentity()), { ...getProfileStatsCopy(), badge_stats })

/** The server's figures, or what the device can say when it does not answer soon. */
export async function fetchProfileStats(): Promise<DatedStats> {
  await ensureRepositoryReady().catch(() => {})
  const identity = captureIdentity()
  if (!hasStoredUser()) return NONE
  try {
    const sent = { book_id: identity.bookId }
    const received = await ask('GET /api/user/profile-stats', sent, '统计暂不可用', { patience: 6_000 })
    if (!received) return statsOfDevice(identity)
    const stats: DatedStats = { ...received, punch_status_date: formatLocalDate() }
    remember(stats, identity)
    return stats
  } catch (error) {
    console.debug('fetchProfileStats offline fallback:', error)
    return statsOfDevice(identity)
  }
}

function remember(stats: DatedStats, identity: SessionIdentity) {
  const { userId } = identity
  const { continuous_punch_days: streak, punch_count: count } = stats
  writeCopy(statsKey(identity), stats)
  markCheckIn(stats.has_punched_today, userId)
  try {
    if (streak !== undefined) localStorage.setItem(streakKey(userId), String(streak))
    if (count !== undefined) localStorage.setItem(countKey(userId), String(count))
  } catch {
    // The next answer will do as well.
  }
}

function statsOfDevice(identity: SessionIdentity): DatedStats {
  if (!isIdentityCurrent(identity, false) || getUserKey() === 'guest') return NONE
  const { userId } = identity
  const stored = readCopy<Partial<DatedStats>>(statsKey(identity)) ?? {}
  const today = formatLocalDate()
  const rows = listAllRows().filter((row) => !row.is_initial)
  const streak = stored.continuous_punch_days || stored.streak_days || storedNumber(streakKey(userId))
  const total_days = stored.total_days || new Set(rows.map((row) => row.trans_date)).size
  const total_transactions = stored.total_transactions || rows.length
  return {
    punch_count: stored.punch_count ?? storedNumber(countKey(userId)),
    streak_days: streak,
    continuous_punch_days: streak,
    total_days,
    total_transactions,
    has_punched_today:
      stored.punch_status_date === today ? Boolean(stored.has_punched_today) : isCheckInMarked(userId),
    nickname: stored.nickname,
    avatar_url: stored.avatar_url,
    badge_stats: stored.badge_stats ?? { total_days, total_transactions, max_streak_days: streak },
  }
}

const storedNumber = (key: string) => Number(localStorage.getItem(key)) || 0
