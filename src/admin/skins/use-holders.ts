/*
 * Reads who has a skin page by page, and lets an operator take it back from one holder. `page` is
 * read inside the request, so `loadSkinHolders` merely sets it. A confirmed revocation goes
 * through `attempt`, then the figures are asked for anew and the caller is told.
 */
import { ref } from 'vue'
import { ask } from '@/link/requests/ask'
import type { SkinOwnershipRow } from '@/protocol/console/skins'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import { useGuarded } from '../privacy/use-guarded'
import { useLasting } from '../privacy/use-lasting'

/** Who has a skin, or wears it. `revoked` hears when somebody may have lost it. */
export function useHolders(id: string, revoked: () => void) {
  const page = ref(1)
  const { answer, busy, failure, again } = useGuarded((signal) =>
    ask('GET /api/admin/skins/:id/stats', { id, query: { page: page.value } }, '获取装扮使用详情失败', {
      signal,
    }),
  )
  const { attempt, isBusyWith } = useDeed()

  async function revokeSkinHolder({ ownership_id, nickname, username }: SkinOwnershipRow) {
    const question = `确定要提前收回用户【${nickname || username}】的装扮使用权限吗？`
    if (!(await showAppConfirm(question, '收回权限'))) return
    await attempt(
      '收回权限失败',
      async () => {
        await ask('POST /api/admin/skins/ownership/:id/revoke', { id: String(ownership_id) }, '收回权限失败')
        void showAppAlert('已收回该用户装扮权限', '系统提示', '✅')
      },
      undefined,
      ownership_id,
    )
    // Nothing here looks at how `attempt` ended: a request that failed on its way back may still
    // have taken the skin away.
    void again()
    revoked()
  }

  return {
    usage: useLasting(answer),
    loadSkinHolders: (wanted: number) => (page.value = wanted),
    busy,
    failure,
    again,
    isBusyWith,
    revokeSkinHolder,
  }
}
