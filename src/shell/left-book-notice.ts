import type { LeftBook } from '@/link/books/left-book'
import { listen } from '@/platform/events'
import { dialogClosed, globalDialog, showAppAlert } from '@/ui/dialogs/dialogs'

/** Tells of a book that is gone from this device, since the person is no longer a member. The result ends it. */
export const installLeftBookNotice = () =>
  listen('books:left', ({ detail }) => void tellUntilRead(describe(detail)))

function describe({ name, changes, pictures }: LeftBook): string {
  const left = `您已不在账本${name && `「${name}」`}中，在那里记的账都留在账本里。`
  const unsent = [changes && `最后 ${changes} 项改动`, pictures && ` ${pictures} 张凭证图片`].filter(Boolean)
  const lost = unsent.length ? `只有${unsent.join('和')}没有得到云端确认，已原样存入本机归档。` : ''
  return left + lost + (pictures ? '如果您再次加入，图片会自动补传。' : '')
}

/**
 * It interrupts nobody who is answering a question. And whoever hears of it because they pressed something reads a moment
 * later that this was not done, which takes the place of the notice: so it comes back.
 */
async function tellUntilRead(message: string) {
  do {
    if (globalDialog.visible) await dialogClosed()
    await showAppAlert(message, '已离开账本', '👋')
  } while (globalDialog.visible)
}
