/*
 * Decides what may be worn where, and shows the worn badges with their catalogue entries. What
 * screens show is computed from the live slots, while changes start from the stored state and end
 * in saveSlotDraft, which keeps them on the device and starts a sync.
 */
import { computed } from 'vue'
import { getProfileStatsCopy } from '@/link/figures/profile-stats'
import { live } from '@/storage/live'
import { badgesById, totalUnlocked, type Badge } from './catalogue'
import { equippedSlots, loadBadgeSlotState, SLOTS, type BadgeSlots, type SlotId } from './slot-state'
import { saveSlotDraft } from './slot-sync'

export interface EquippedBadge extends Badge {
  slot: SlotId
}

const STREAK_FOR_SECOND = 7
const BADGES_FOR_SECOND = 5

const longestStreak = live(() => getProfileStatsCopy()?.badge_stats?.max_streak_days ?? 0)

export const equippedBadgeSlots = computed(() => ({
  main: badgeIn('main'),
  sub_1: badgeIn('sub_1'),
  sub_2: badgeIn('sub_2'),
}))

function badgeIn(slot: SlotId): EquippedBadge | null {
  // An id the catalogue doesn't know shows as an empty slot.
  const badge = badgesById.value.get(equippedSlots.value[slot] ?? '')
  return badge ? { ...badge, slot } : null
}

export const equippedBadgesList = computed(() =>
  SLOTS.flatMap((slot) => equippedBadgeSlots.value[slot] ?? []),
)

/** The one whose title its wearer bears. */
export const equippedBadge = computed(() => equippedBadgesList.value[0] ?? null)
/**
 * Looks at main alone: with only s7 in sub_1 this is empty, while equippedBadge is s7.
 */
export const equippedBadgeId = computed(() => equippedSlots.value.main ?? '')

export function isSlotUnlocked(slot: SlotId): boolean {
  if (slot !== 'sub_1') return SLOTS.includes(slot)
  // Either is enough: seven days with one badge, or five badges without a streak.
  return longestStreak.value >= STREAK_FOR_SECOND || totalUnlocked.value >= BADGES_FOR_SECOND
}

export function getSlotUnlockTip(slot: SlotId): string {
  if (slot === 'main') return '注册即开 (0门槛)'
  return slot === 'sub_1' ? '连记7天 或 点亮5枚解锁' : ''
}

export const getBadgeEquippedSlot = (id: string) =>
  SLOTS.find((slot) => equippedSlots.value[slot] === id) ?? null
export const isBadgeEquipped = (id: string) => getBadgeEquippedSlot(id) !== null

/** A badge that is worn elsewhere moves. */
export function equipToSlot(id: string, slot: SlotId): { success: boolean; message?: string } {
  if (!badgesById.value.get(id)?.unlocked) {
    return { success: false, message: '该勋章尚未解锁，暂无法佩戴' }
  }
  if (!isSlotUnlocked(slot)) {
    return { success: false, message: `该槽位未解锁：${getSlotUnlockTip(slot)}` }
  }
  // The badge leaves its old slot before it enters the new one, so it is never worn twice.
  // Whatever the new slot held is taken off, not swapped.
  saveSlotDraft({ ...takeOff(id), [slot]: id })
  return { success: true }
}

export const unequipSlot = (slot: SlotId) => saveSlotDraft({ ...wornNow(), [slot]: null })

export function unequipBadge(id: string) {
  if (Object.values(wornNow()).includes(id)) saveSlotDraft(takeOff(id))
}

/** Finds a place for a badge: an empty slot, or else the first one. */
export function equipBadge(id: string) {
  const worn = wornNow()
  if (Object.values(worn).includes(id)) return
  // If no open slot is empty, the badge in main gives way. equipToSlot still refuses a badge that
  // isn't lit.
  equipToSlot(id, SLOTS.find((slot) => !worn[slot] && isSlotUnlocked(slot)) ?? 'main')
}

/** What screens show follows a moment later. */
const wornNow = () => loadBadgeSlotState().slots

function takeOff(id: string): BadgeSlots {
  const slots = wornNow()
  // Changing the slots in place is fine, as each load builds a new object.
  for (const slot of SLOTS) if (slots[slot] === id) slots[slot] = null
  return slots
}
