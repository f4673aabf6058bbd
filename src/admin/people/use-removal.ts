/*
 * Leads an account from its row through the confirmation dialog to its deletion. Opening copies
 * the row into `userToDelete` and shows the dialog; confirming sends the DELETE for that copy,
 * with the typed text and the purge choice, and then waits for `reload`.
 */
import { ref, shallowRef } from 'vue'
import { ask } from '@/link/requests/ask'
import type { AdminUserRow } from '@/protocol/console/people'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'

export interface DeleteTargetInfo {
  id: string
  username: string
  nickname: string
  bookCount: number
  txCount: number
}

/** `reload` brings what counts people and books. */
export function useRemoval(reload: () => Promise<unknown>) {
  const { busy: isDeletingUser, attempt } = useDeed()
  const showDeleteModal = ref(false)
  const userToDelete = shallowRef<DeleteTargetInfo>()

  function openDeleteUserModal({ id, username, nickname, book_count, tx_count }: AdminUserRow) {
    userToDelete.value = { id, username, nickname, bookCount: book_count, txCount: tx_count }
    showDeleteModal.value = true
  }

  async function handleConfirmDeleteUser({ confirmText, purge }: { confirmText: string; purge: boolean }) {
    await attempt('操作失败', async () => {
      const query = { confirm_text: confirmText, purge: purge ? 'true' : 'false' } as const
      // Needs `openDeleteUserModal` to have run first: nothing else sets the target.
      const sent = { once: true, user: userToDelete.value!.id, query } as const
      const { message } = await ask('DELETE /api/admin/users/:user', sent, '删除用户账号失败')
      // Reached only once the server has agreed; after a failure the dialog stays open with its
      // target.
      showDeleteModal.value = false
      void showAppAlert(message, '操作成功', '✅')
    })
    await reload()
  }

  return { showDeleteModal, userToDelete, isDeletingUser, openDeleteUserModal, handleConfirmDeleteUser }
}
