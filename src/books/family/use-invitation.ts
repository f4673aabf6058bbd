import { reactive } from 'vue'
import { createBookInvitation } from '@/link/books/members'
import type { BookInvitation } from '@/protocol/members'
import { outlast } from '@/ui/outlast'
import { useCopied } from '@/ui/use-copied'
import { useDeed } from '@/ui/use-deed'

interface InvitationDialog {
  shown: boolean
  invitation?: BookInvitation
}

/** A new code for the family, each time the dialog opens. Whoever follows a link while it is open finds it again. */
export function useInvitation() {
  const dialog = outlast('invitation', () => reactive<InvitationDialog>({ shown: false }))
  const { isCopied, copy } = useCopied(2_500)
  const { busy, attempt } = useDeed()

  async function invite(bookId: string) {
    dialog.shown = true
    if (busy.value) return
    dialog.invitation = undefined
    isCopied.value = false
    const isMade = await attempt('生成邀请失败', async () => {
      dialog.invitation = await createBookInvitation(bookId, {
        default_role: 'editor',
        is_settlement_participant: 1,
        max_uses: 10,
        expire_days: 7,
      })
    })
    if (!isMade) dialog.shown = false
  }

  return { dialog, isCopied, invite, copy }
}
