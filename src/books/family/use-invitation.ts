import { onScopeDispose, reactive, ref } from 'vue'
import { createBookInvitation } from '@/link/books/members'
import type { BookInvitation } from '@/protocol/members'
import { tellNotCopied, writeClipboard } from '@/ui/copy-text'
import { outlast } from '@/ui/outlast'
import { useDeed } from '@/ui/use-deed'

const COPIED_MS = 2500

interface InvitationDialog {
  shown: boolean
  invitation?: BookInvitation
}

/** A new code for the family, each time the dialog opens. Whoever follows a link while it is open finds it again. */
export function useInvitation() {
  const dialog = outlast('invitation', () => reactive<InvitationDialog>({ shown: false }))
  const copied = ref(false)
  const { busy, attempt } = useDeed()
  let timer: ReturnType<typeof setTimeout>

  async function invite(bookId: string) {
    dialog.shown = true
    if (busy.value) return
    dialog.invitation = undefined
    copied.value = false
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

  async function copy({ share_text }: BookInvitation) {
    if (!(await writeClipboard(share_text))) return tellNotCopied(share_text)
    copied.value = true
    clearTimeout(timer)
    timer = setTimeout(() => (copied.value = false), COPIED_MS)
  }

  onScopeDispose(() => clearTimeout(timer))

  return { dialog, copied, invite, copy }
}
