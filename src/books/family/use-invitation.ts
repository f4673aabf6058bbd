import { onScopeDispose, ref, shallowRef } from 'vue'
import { createBookInvitation } from '@/link/books/members'
import type { BookInvitation } from '@/protocol/members'
import { tellNotCopied, writeClipboard } from '@/ui/copy-text'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useRequest } from '@/ui/use-request'

const COPIED_MS = 2500

/** A new code for the family, each time the dialog opens. */
export function useInvitation() {
  const shown = ref(false)
  const invitation = shallowRef<BookInvitation>()
  const copied = ref(false)
  const { failure, ask } = useRequest()
  let timer: ReturnType<typeof setTimeout>

  async function invite(bookId: string) {
    shown.value = true
    invitation.value = undefined
    copied.value = false
    await ask(async (current) => {
      const request = {
        default_role: 'editor',
        is_settlement_participant: 1,
        max_uses: 10,
        expire_days: 7,
      } as const
      invitation.value = await current(createBookInvitation(bookId, request))
    })
    if (!failure.value) return
    shown.value = false
    void showAppAlert(failure.value, '生成邀请失败', '❌')
  }

  async function copy({ share_text }: BookInvitation) {
    if (!(await writeClipboard(share_text))) return tellNotCopied(share_text)
    copied.value = true
    clearTimeout(timer)
    timer = setTimeout(() => (copied.value = false), COPIED_MS)
  }

  onScopeDispose(() => clearTimeout(timer))

  return { shown, invitation, copied, invite, copy }
}
