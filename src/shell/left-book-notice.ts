import { watch } from 'vue'
import type { LeftBook } from '@/link/books/left-book'
import { listen } from '@/platform/events'
import { globalDialog, showAppAlert } from '@/ui/dialogs/dialogs'

/** Tells of a book that is gone from this device, since the person is no longer a member. The result ends it. */
export const installLeftBookNotice = () =>
  listen('books:left', ({ detail }) => {
    const { name, changes }: LeftBook = detail
    const left = `你已不在账本${name && `「${name}」`}中，你在那里记的账都留在账本里。`
    const lost = `只有最后 ${changes} 项改动没有得到云端确认，已原样存入本机归档。`
    void tellUntilRead(changes ? left + lost : left)
  })

/** What the person was doing in that book fails at the same moment, and says so in the same place. */
async function tellUntilRead(message: string) {
  await showAppAlert(message, '已离开账本', '👋')
  if (!globalDialog.visible) return
  const stop = watch(
    () => globalDialog.visible,
    () => {
      stop()
      void tellUntilRead(message)
    },
  )
}
