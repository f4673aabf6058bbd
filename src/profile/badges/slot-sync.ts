import { deepEqual } from '@/base/deep-equal'
import { codeOf, Failure } from '@/base/failure'
import { askForPreferences, updatePreferences } from '@/link/preferences/preferences'
import { CONFLICT } from '@/link/requests/api-errors'
import { coalesceRuns } from '@/link/sync/sync-timing'
import { getUserKey } from '@/platform/app-storage'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import {
  forgetDraft,
  loadBadgeSlotState,
  parseBadgeSlots,
  saveBadgeSlotState,
  saveDraft,
  tellOfSlots,
  type BadgeSlots,
  type BadgeSlotState,
} from './slot-state'

/** What the server holds: told by the server just now, never a copy of it. */
type CloudSlots = Pick<BadgeSlotState, 'slots' | 'revision'>

/** Wears other badges, on this device at once. Throws when the device has no room for it. */
export function saveSlotDraft(slots: BadgeSlots) {
  if (getUserKey() === 'guest') return
  const draftId = crypto.randomUUID()
  const draft = { ...loadBadgeSlotState(), slots, pending: true, draftId }
  saveDraft(draftId, draft)
  saveBadgeSlotState(draft)
  tellOfSlots('本机佩戴已保存，等待同步', 'pending')
  void syncBadgesWithCloud()
}

/** Takes over what was worn on another device, or sends what was changed on this one. Never fails. */
export const syncBadgesWithCloud = coalesceRuns(async () => {
  if (!navigator.onLine || getUserKey() === 'guest') return
  const identity = captureIdentity()
  const isCurrent = () => isIdentityCurrent(identity, false)
  try {
    const cloud = await askForSlots()
    if (isCurrent()) await bringTogether(cloud, isCurrent)
  } catch (error) {
    if (!isCurrent() || !loadBadgeSlotState().pending) return
    if (codeOf(error) === CONFLICT) {
      tellOfSlots('云端佩戴版本已变化，本机草稿保留。请重新核对后选择。', 'conflict')
    } else {
      tellOfSlots('本机佩戴已保存，联网后可重试同步。', 'error')
    }
  }
})

async function bringTogether(cloud: CloudSlots, isCurrent: () => boolean) {
  const own = loadBadgeSlotState()
  if (!own.pending || deepEqual(own.slots, cloud.slots)) return settle(cloud, own.draftId)
  // The server holds what this device sent last: only the reply was lost.
  const isAnswered = deepEqual(own.sent, cloud.slots)
  if (own.revision !== cloud.revision && !isAnswered) {
    return tellOfSlots('另一设备已调整佩戴。你的本机草稿继续保留，请明确选择使用哪一份。', 'conflict')
  }

  const { slots, draftId } = own
  const { revision } = cloud
  saveBadgeSlotState({ ...own, revision, sent: slots })
  const equipped_badge_slots = JSON.stringify(slots)
  const reply = await updatePreferences({ equipped_badge_slots, expected_badge_revision: revision })
  if (!isCurrent()) return

  const taken = { slots, revision: reply.equipped_badge_revision ?? revision + 1 }
  const now = loadBadgeSlotState()
  if (now.draftId === draftId) return settle(taken, draftId)
  saveBadgeSlotState({ ...now, revision: taken.revision, sent: undefined })
  tellOfSlots('本机新调整等待同步', 'pending')
}

/** When both devices have changed what is worn, the person decides. Fails when the server doesn't answer. */
export async function resolveSlotConflict(choice: 'cloud' | 'local') {
  const identity = captureIdentity()
  const cloud = await askForSlots()
  if (!isIdentityCurrent(identity, false)) return
  if (choice === 'cloud') {
    saveBadgeSlotState({ ...cloud, pending: false })
    return tellOfSlots('已采用云端佩戴；被替换的本机草稿仍保留在设备恢复材料中。', 'idle')
  }
  saveBadgeSlotState({ ...loadBadgeSlotState(), revision: cloud.revision })
  tellOfSlots('本机佩戴已保存，等待同步', 'pending')
  await syncBadgesWithCloud()
}

async function askForSlots(): Promise<CloudSlots> {
  const preferences = await askForPreferences()
  if (!preferences) throw new Failure('暂时无法读取云端佩戴，请联网后重试。')
  const { equipped_badge_slots, equipped_badge_revision } = preferences
  return { slots: parseBadgeSlots(equipped_badge_slots), revision: equipped_badge_revision ?? 0 }
}

function settle({ slots, revision }: CloudSlots, draftId?: string) {
  saveBadgeSlotState({ slots, revision, pending: false })
  if (draftId) forgetDraft(draftId)
  tellOfSlots('', 'idle')
}
