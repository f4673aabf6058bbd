/*
 * Gathers the badge catalogue, judging, slots and syncing into one object for screens. Its values
 * live in the modules, so each caller gets a new object around the same shared state.
 */
import { computed } from 'vue'
import { allBadges, BADGE_GROUPS, countUnlocked, totalUnlocked, type BadgeSeries } from './catalogue'
import { loadAndEvaluateBadges } from './progress'
import { equippedSlots, slotSyncMessage, slotSyncStatus, tellOfSlots } from './slot-state'
import { resolveSlotConflict, syncBadgesWithCloud } from './slot-sync'
import * as slots from './slots'

const allBadgesCount = computed(() => allBadges.value.length)
/**
 * Rounded to whole percents: 5 of 56 gives 9.
 */
const unlockPercentage = computed(() => Math.round((totalUnlocked.value / allBadgesCount.value) * 100))
const getGroupUnlockedCount = ({ badges }: BadgeSeries) => countUnlocked(badges)

/** The badges of the signed-in user, the same for all who look at them. */
export const useBadges = () => ({
  BADGE_GROUPS,
  allBadges,
  allBadgesCount,
  totalUnlocked,
  unlockPercentage,
  getGroupUnlockedCount,
  loadAndEvaluateBadges,
  equippedSlots,
  slotSyncStatus,
  slotSyncMessage,
  tellOfSlots,
  syncBadgesWithCloud,
  resolveSlotConflict,
  ...slots,
})
