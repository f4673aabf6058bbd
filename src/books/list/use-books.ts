/*
 * Lists the person's books and leads from one to another: by choosing, by entering the family
 * page, by creating or by joining with a code. The list is read from the cache, while refreshBooks
 * fetches newer figures. All four actions share one useDeed, and those that change the book close
 * the dialog only after the server has agreed.
 */
import type { Book } from '@/ledger/types'
import { createBook, getCachedBooks, refreshBooks, switchBook } from '@/link/books/books'
import { joinFamilyBook } from '@/link/books/members'
import { show } from '@/shell/navigation'
import { live } from '@/storage/live'
import { showAppPrompt } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'

/** The books of the person, and the ways from one into another. */
export function useBooks(close: () => void) {
  const books = live(getCachedBooks)
  const { busy, attempt } = useDeed()

  // What others record, and what waited here, changes the figures.
  useAnswer(refreshBooks)

  function choose({ id, is_default }: Book) {
    // The default book counts as the current one, so there is nothing to switch.
    if (is_default) return
    void attempt('切换失败', async () => {
      const { message } = await switchBook(id)
      showToast(message)
      close()
    })
  }

  function enterFamily({ id, is_default }: Book) {
    void attempt('切换失败', async () => {
      // The family page shows the active book, so the switch has to be finished before that page
      // opens.
      if (!is_default) await switchBook(id)
      close()
      show('family')
    })
  }

  async function add() {
    const name = await showAppPrompt(
      '创建新账本',
      '请输入新账本的专属名称：',
      '如: 旅行账本 / 装修账本 / 萌宠账本...',
      '',
      '📚',
      '立即创建',
    )
    // Cancelled or left empty: nothing is created.
    if (!name) return
    await attempt('创建失败', async () => {
      const book = await createBook(name)
      showToast(`已创建新账本「${book.name}」`)
    })
  }

  async function join() {
    const code = await showAppPrompt(
      '口令加入家庭账本',
      '请输入家人分享给你的 6 位邀请口令：',
      '如: FAM-8K9P2W',
      '',
      '🔑',
      '立即加入',
    )
    if (!code) return
    await attempt('加入失败', async () => {
      const { message } = await joinFamilyBook(code)
      showToast(message)
      // Reached only when joining worked; after a failure the dialog stays open.
      close()
      show('family')
    })
  }

  return { books, busy, choose, enterFamily, add, join }
}
