import { computed, shallowRef } from 'vue'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { readCopy } from '@/link/copies/local-copies'
import { makingRoom } from '@/link/copies/making-room'
import { scopedStorageKey } from '@/link/copies/scoped-keys'
import { getUserKey } from '@/platform/app-storage'
import { live, tellChange } from '@/storage/live'

export const SLOTS = ['main', 'sub_1', 'sub_2'] as const
export type SlotId = (typeof SLOTS)[number]

/** The badge in each slot. None is worn twice. */
export type BadgeSlots = Record<SlotId, string | null>

/** What a person wears, as this device knows it. */
export interface BadgeSlotState {
  slots: BadgeSlots
  /** The server's revision on which the slots are based. */
  revision: number
  /** The server has not confirmed them. */
  pending: boolean
  /** Names the last change, as long as it is pending. */
  draftId?: string
  /** What the server was last told, as long as no reply has come. */
  sent?: BadgeSlots
}

export type SlotSyncStatus = 'idle' | 'pending' | 'conflict' | 'error'

export function normalizeBadgeSlots(value: unknown): BadgeSlots {
  const given = (value ?? {}) as Partial<Record<SlotId, unknown>>
  const slots: BadgeSlots = { main: null, sub_1: null, sub_2: null }
  for (const slot of SLOTS) {
    const id = typeof given[slot] === 'string' ? given[slot].trim() : ''
    if (id && !Object.values(slots).includes(id)) slots[slot] = id
  }
  return slots
}

/** The slots as the server keeps them: JSON text. */
export function parseBadgeSlots(value: unknown): BadgeSlots {
  try {
    return normalizeBadgeSlots(typeof value === 'string' ? JSON.parse(value) : value)
  } catch {
    return normalizeBadgeSlots(undefined)
  }
}

const stateKey = () => scopedStorageKey('cq_badge_slot_state', false)
const slotsKey = () => `cq_equipped_badge_slots_${getUserKey()}`
const draftKey = (id: string) => `${scopedStorageKey('cq_badge_slot_draft', false)}:${id}`

export function loadBadgeSlotState(): BadgeSlotState {
  const stored = getUserKey() === 'guest' ? undefined : readCopy<BadgeSlotState>(stateKey())
  if (Number.isInteger(stored?.revision)) return { ...stored!, slots: normalizeBadgeSlots(stored!.slots) }
  const { equipped_badge_revision } = getCachedPreferences()
  return { slots: readEquippedSlots(), revision: Number(equipped_badge_revision ?? 0), pending: false }
}

/** For a device that has kept no more than the slots, or only what the server said of them. */
function readEquippedSlots(): BadgeSlots {
  if (getUserKey() === 'guest') return normalizeBadgeSlots(undefined)
  return parseBadgeSlots(readCopy(slotsKey()) ?? getCachedPreferences().equipped_badge_slots)
}

/** Throws when the device has no room for it. */
export function saveBadgeSlotState(state: BadgeSlotState) {
  if (getUserKey() === 'guest') return
  store(stateKey(), state)
  store(slotsKey(), state.slots)
}

export const saveDraft = (id: string, state: BadgeSlotState) => store(draftKey(id), state)
export const forgetDraft = (id: string) => localStorage.removeItem(draftKey(id))

function store(key: string, value: unknown) {
  const text = JSON.stringify(value)
  if (localStorage.getItem(key) === text) return
  makingRoom(() => localStorage.setItem(key, text))
  tellChange()
}

export const equippedSlots = live(() => loadBadgeSlotState().slots)

interface SlotNews {
  user: string
  status: SlotSyncStatus
  message: string
}

/** What one user has read about their slots is no news for the next. */
const news = shallowRef<SlotNews>({ user: '', status: 'idle', message: '' })
const ownNews = live<SlotNews>(() => {
  const user = getUserKey()
  if (news.value.user === user) return news.value
  return { user, status: loadBadgeSlotState().pending ? 'pending' : 'idle', message: '' }
})

export const slotSyncStatus = computed(() => ownNews.value.status)
export const slotSyncMessage = computed(() => ownNews.value.message)

export function tellOfSlots(message: string, status = slotSyncStatus.value) {
  news.value = { user: getUserKey(), status, message }
}
