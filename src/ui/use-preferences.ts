import { computed, ref } from 'vue'
import { sentenceOf } from '@/base/failure'
import { fetchPreferences, getCachedPreferences, updatePreferences } from '@/link/preferences/preferences'
import type { UserPreferences } from '@/protocol/preferences'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { live } from '@/storage/live'
import { showAppAlert } from './dialogs/dialogs'

/**
 * What the person has chosen, as this device knows it, and asks anew. A change shows at once; when the server refuses it,
 * the old value stands again, and the person reads why.
 */
export function usePreferences() {
  const known = live(getCachedPreferences)
  const underWay = ref<UserPreferences>({})
  const preferences = computed<UserPreferences>(() => ({ ...known.value, ...underWay.value }))

  /** One change after the other, so that the last one holds on the server, too. */
  let former = Promise.resolve()

  function change(patch: UserPreferences) {
    const identity = captureIdentity()
    underWay.value = { ...underWay.value, ...patch }
    former = former.then(() => send(patch, identity))
    return former
  }

  async function send(patch: UserPreferences, identity: ReturnType<typeof captureIdentity>) {
    try {
      if (isIdentityCurrent(identity)) await updatePreferences(patch)
    } catch (error) {
      if (isIdentityCurrent(identity)) {
        void showAppAlert(sentenceOf(error, '更新设置失败'), '设置没有保存', '⚠️')
      }
    }
    const newer = Object.entries(underWay.value).filter(
      ([name, value]) => patch[name as keyof UserPreferences] !== value,
    )
    underWay.value = Object.fromEntries(newer)
  }

  void fetchPreferences()

  return { preferences, change }
}
