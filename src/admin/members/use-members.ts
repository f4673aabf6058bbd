import { computed } from 'vue'
import { ask } from '@/link/requests/ask'
import type { AdminBookMember } from '@/protocol/console/members'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import { useBookChoice } from '../books/use-book-choice'
import { useGuarded } from '../privacy/use-guarded'

/** Who is in the chosen book beside its owner. */
export function useMembers() {
  const { selectedBook, isAllBooks, askedBook } = useBookChoice()
  const { attempt } = useDeed()

  const { answer, busy, failure, again } = useGuarded((signal) => {
    const book = askedBook.value
    if (!book) return undefined
    return ask('GET /api/admin/books/:book/members', { book }, '获取协作者失败', { signal })
  })

  async function handleRemoveMember({ id, username }: AdminBookMember) {
    const book = askedBook.value!
    if (!(await showAppConfirm(`确定要移除协作者【${username}】吗？`, '移除协作者', '⚠️'))) return
    const remove = async () => {
      await ask('DELETE /api/admin/books/:book/members/:user', { book, user: id }, '移除协作者失败')
      void showAppAlert('已成功移除该协作者', '成功', '✅')
    }
    await attempt('操作失败', remove, undefined, id)
    void again()
  }

  return {
    isAllBooks,
    selectedBook,
    bookMembersList: computed(() => answer.value?.data),
    busy,
    failure,
    loadBookMembers: again,
    handleRemoveMember,
  }
}
