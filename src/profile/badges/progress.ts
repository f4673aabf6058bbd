/*
 * Works out for the signed-in user which badges are lit and how far the rest have come, and hands
 * these standings to the catalogue. The device's own records are judged first, then judged again
 * together with the server's figures. Only a run that got the server's answer stores the lit ids,
 * syncs the worn badges and empties slots whose badge the catalogue doesn't know.
 */
import type { BadgeProgress } from '@/ledger/badges/badge-progress'
import { finishInSlices } from '@/base/slices'
import { fetchProfileStats, getProfileStatsCopy, keepBadgeStats } from '@/link/figures/profile-stats'
import { readCopy, writeCopy } from '@/link/copies/local-copies'
import { getUserKey } from '@/platform/app-storage'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { readAllRecords } from '@/storage/views'
import { allBadges, badgesById, showStandings, type Badge, type BadgeStanding } from './catalogue'
import { evaluateLocalBadgeProgress } from './local-progress'
import { equippedSlots, SLOTS } from './slot-state'
import { saveSlotDraft, syncBadgesWithCloud } from './slot-sync'

type ProgressOfBadges = ReadonlyMap<string, BadgeProgress>

const UNKNOWN = '当前数据不足，暂无法核验此条件'

const unlockedKey = () => `cq_unlocked_badges_v2_${getUserKey()}`

/** Judges every badge anew. Never fails: what can't be judged keeps what was known of it. */
export async function loadAndEvaluateBadges() {
  const user = getUserKey()
  if (user === 'guest') return
  const identity = captureIdentity()
  const isCurrent = () => isIdentityCurrent(identity)
  try {
    // Asked before the first await, so the server works while the device counts its records.
    const answer = fetchProfileStats()
    await ensureRepositoryReady()
    const local = await finishInSlices(evaluateLocalBadgeProgress(readAllRecords()))
    // Each wait may outlast the sign-in; without this check one user's standings would be shown
    // to, or stored for, the next.
    if (!isCurrent()) return
    // The server may take its time, and most badges don't need it.
    judge(user, local, getProfileStatsCopy()?.badge_stats?.badge_progress)

    const { badge_stats } = await answer
    if (!isCurrent()) return
    judge(user, local, badge_stats.badge_progress)
    saveUnlockedBadges(allBadges.value.filter(({ unlocked }) => unlocked).map(({ id }) => id))
    // The device counts the records of all books, and knows of those that the server does not have yet.
    const max_streak_days = Math.max(local.get('s7')!.current, badge_stats.max_streak_days)
    keepBadgeStats({ ...badge_stats, max_streak_days })

    await syncBadgesWithCloud()
    // Runs after the sync, so slots just taken over from the server are checked too.
    if (isCurrent()) takeOffUnknownBadges()
  } catch (error) {
    console.debug('loadAndEvaluateBadges error:', error)
  }
}

function judge(user: string, local: ProgressOfBadges, ofServer: Record<string, BadgeProgress> = {}) {
  const lit = readUnlockedBadges()
  const standings = Object.fromEntries(
    allBadges.value.map((badge) => {
      const told = ofServer[badge.id]
      // The server's word counts if it could judge the badge, else the device's; an unknown answer
      // from the server still serves when the device has none.
      const progress = told?.known ? told : (local.get(badge.id) ?? told)
      return [badge.id, standingOf(badge, progress, lit.has(badge.id))]
    }),
  )
  showStandings(user, standings)
}

function readUnlockedBadges(): Set<string> {
  const stored = readCopy(unlockedKey())
  return new Set(Array.isArray(stored) ? stored : [])
}

const saveUnlockedBadges = (ids: string[]) => writeCopy(unlockedKey(), ids)

/** A badge once lit stays lit. */
function standingOf(
  { targetProgress: target }: Badge,
  progress: BadgeProgress | undefined,
  wasLit: boolean,
): BadgeStanding {
  const known = progress?.known ?? false
  const value = Number.isFinite(progress?.current) ? Math.max(0, progress!.current) : 0
  const unlocked = wasLit || (known && value >= target)
  // With target 200 and value 199, 99.5 rounds to 100 and is held at 99: only a lit badge shows
  // 100.
  return {
    unlocked,
    currentProgress: unlocked ? target : Math.min(value, target),
    percent: unlocked ? 100 : Math.min(99, Math.round((value / target) * 100)),
    progressKnown: known,
    progressEvidence: progress?.evidence || UNKNOWN,
  }
}

function takeOffUnknownBadges() {
  const slots = { ...equippedSlots.value }
  const unknown = SLOTS.filter((slot) => slots[slot] && !badgesById.value.has(slots[slot]))
  for (const slot of unknown) slots[slot] = null
  // Saving starts a draft and a sync, so nothing is saved when no slot changed.
  if (unknown.length) saveSlotDraft(slots)
}
