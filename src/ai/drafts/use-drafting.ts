import { computed, onScopeDispose, ref } from 'vue'
import { Failure } from '@/base/failure'
import { everydayAccounts } from '@/ledger/everyday-accounts'
import { loadBookList } from '@/link/books/books'
import { getCachedAccounts, getCachedCategories } from '@/link/metadata/entry-metadata'
import { syncNow } from '@/link/sync/sync-engine'
import type { DraftCommitted } from '@/protocol/ai-drafts'
import { loadChoices } from '@/record/pickers/use-choices'
import { open, show } from '@/shell/navigation'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { live } from '@/storage/live'
import { showToast } from '@/ui/dialogs/toast'
import { useDeed, type Current } from '@/ui/use-deed'
import type { ReviewMode } from './modes'

export const MOST_PICTURES = 10

export type Drafting = ReturnType<typeof useDrafting>

const DEED = 'deed'

/** What all modes of the review share: one thing is done at a time, and one message tells about it. */
export function useDrafting(mode: ReviewMode, files: File[], close: () => void) {
  const { busy, isBusyWith, failure, attempt, giveUp } = useDeed({ inPlace: true })
  const notice = ref('')
  const identity = captureIdentity()

  const begin = (failed: string, work: (current: Current) => Promise<unknown>, about?: string) => {
    if (busy.value) return false
    notice.value = ''
    return attempt(failed, work, undefined, about)
  }

  /** What is read is read for the page alone: whoever closes it waits no more. */
  const read = (failed: string, work: (current: Current) => Promise<unknown>) => begin(failed, work)
  onScopeDispose(giveUp)

  /** What is changed is told of also to those who have left. */
  const change = (failed: string, deed: () => Promise<unknown>) => begin(failed, deed, DEED)

  /** Nobody waits any more for what is being read. */
  function stop() {
    giveUp()
    notice.value = ''
  }

  /** Whoever has closed the page comes back to drafts that are refused: they would be lost. */
  async function book(failed: string, booking: () => Promise<DraftCommitted>) {
    const isBooked = await change(failed, async () => {
      const { message } = await booking()
      showToast(message)
      // The records are on the server so far.
      void syncNow()
    })
    if (isBooked) close()
    else if (!open.aiReview && isIdentityCurrent(identity)) show('aiReview', { initialMode: mode })
  }

  const categories = live(getCachedCategories)
  const bookableAccounts = live(() => everydayAccounts(getCachedAccounts()))
  void loadChoices()

  return {
    /** Those that the mode begins with, if any. */
    pictures: takePictures(files),
    busy,
    /** What went wrong, or what else there is to say. */
    message: computed(() => failure.value || notice.value),
    say: (text: string) => void (notice.value = text),
    read,
    stop,
    change,
    book,
    isChanging: () => isBusyWith(DEED),
    categories,
    /** Those that drafts can be booked on. The first one takes what names none. */
    bookableAccounts,
  }
}

const taken = new WeakSet<File[]>()

/** They were chosen for the book that was open then: a page that begins anew for another one has none. */
function takePictures(files: File[]) {
  const pictures = taken.has(files) ? [] : files.slice(0, MOST_PICTURES)
  taken.add(files)
  return pictures
}

/** The book that drafts are made for. */
export async function resolveDraftingBook() {
  const books = await loadBookList()
  const book = books.find(({ is_default }) => is_default) ?? books[0]
  if (!book) throw new Failure('请先创建一个账本')
  return book
}
