/*
 * Loads the catalogue of skins, filters it on the client and switches single skins on or off.
 * `shown` follows both the answer and the reactive `filters`, so typing needs no new request. A
 * switch sends the opposite of the row's state, then loads the list again.
 */
import { computed, reactive } from 'vue'
import { ask } from '@/link/requests/ask'
import type { AdminSkinRecord } from '@/protocol/console/skins'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { findSkins, type LibraryFilters } from './library'

/** All skins, with how many wear them. */
export function useLibrary() {
  const { answer, busy, failure, again } = useAnswer((signal) =>
    ask('GET /api/admin/skins', {}, '后台获取装扮列表失败', { signal }),
  )
  const skins = computed(() => answer.value?.data)
  const filters = reactive<LibraryFilters>({ kind: 'ALL', state: 'ALL', typed: '' })
  const { attempt, isBusyWith } = useDeed()

  const toggleSkinEnabled = ({ id, is_enabled }: AdminSkinRecord) =>
    attempt(
      '切换状态失败',
      async () => {
        // A row with 1 sends 0, and one with 0 sends 1. `finally` reloads after a refusal too, so
        // a stale row gets corrected.
        const body = { is_enabled: is_enabled ? 0 : 1 } as const
        // Whoever wore it wears another one now.
        await ask('PATCH /api/admin/skins/:id/status', { id, body }, '切换装扮状态失败').finally(again)
      },
      undefined,
      id,
    )

  return {
    skins,
    shown: computed(() => findSkins(skins.value ?? [], filters)),
    filters,
    busy,
    failure,
    loadSkinCatalog: again,
    toggleSkinEnabled,
    isBusyWith,
  }
}
