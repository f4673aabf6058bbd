import { computed, shallowRef } from 'vue'
import { getUserKey } from '@/platform/app-storage'
import { live } from '@/storage/live'
import { BADGE_ROWS, type BadgeRow } from './badge-rows'

export interface Badge {
  id: string
  seriesId: string
  name: string
  icon: string
  condition: string
  desc: string
  /** What its wearer is called, with the icon before it. */
  title_reward: string
  tier: string
  targetProgress: number
  unlocked: boolean
  /** No more than the target. */
  currentProgress: number
  percent: number
  /** False when nobody can judge the badge; missing as long as nobody has tried. */
  progressKnown?: boolean
  progressEvidence?: string
}

export interface BadgeSeries {
  id: string
  title: string
  badges: Badge[]
}

/** What becomes known of a badge. */
export type BadgeStanding = Pick<Badge, 'unlocked' | 'currentProgress' | 'percent'> &
  Required<Pick<Badge, 'progressKnown' | 'progressEvidence'>>

type Standings = Record<string, BadgeStanding>

/** What one user has reached: it shows to nobody else who signs in. */
const reached = shallowRef<{ user: string; standings: Standings }>({ user: '', standings: {} })

/** All badges, as far as the signed-in user has come with them. */
export const BADGE_GROUPS = live<BadgeSeries[]>(() => {
  const { user, standings } = reached.value
  const own = user === getUserKey() ? standings : {}
  return BADGE_ROWS.map(({ id, title, badges }) => ({
    id,
    title,
    badges: badges.map((row) => ({ ...describeBadge(row, id), ...own[row[0]] })),
  }))
})

export const allBadges = computed(() => BADGE_GROUPS.value.flatMap(({ badges }) => badges))
export const badgesById = computed(() => new Map(allBadges.value.map((badge) => [badge.id, badge])))
export const totalUnlocked = computed(() => countUnlocked(allBadges.value))

export const countUnlocked = (badges: Badge[]) => badges.filter(({ unlocked }) => unlocked).length

export function showStandings(user: string, standings: Standings) {
  reached.value = { user, standings }
}

const describeBadge = (
  [id, name, icon, targetProgress, condition, title, tier, desc]: BadgeRow,
  seriesId: string,
): Badge => ({
  id,
  seriesId,
  name,
  icon,
  condition,
  desc,
  title_reward: `${icon} ${title}`,
  tier,
  targetProgress,
  unlocked: false,
  currentProgress: 0,
  percent: 0,
})
