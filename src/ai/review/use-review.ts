import { computed, ref } from 'vue'
import { everydayAccounts } from '@/ledger/everyday-accounts'
import { Failure } from '@/base/failure'
import { loadBookList } from '@/link/books/books'
import { getCachedAccounts, getCachedCategories } from '@/link/metadata/entry-metadata'
import type { DraftCommitted } from '@/protocol/ai-drafts'
import { loadChoices } from '@/record/pickers/use-choices'
import { live } from '@/storage/live'
import { useRequest, type Current } from '@/ui/use-request'
import type { createKeeper } from './keeper'

export const MOST_PICTURES = 10

/** What stays while the page comes and goes. */
export interface ReviewHost {
  keep: ReturnType<typeof createKeeper>
  close: () => void
  /** Records were booked on the server. It may be told at any time. */
  saved: (committed: DraftCommitted) => void
}

export type Review = ReturnType<typeof useReview>

/**
 * What all modes of the review share: one thing is done at a time, and one message tells about it. It lasts as long as the
 * page is open for one book. Then nobody waits any more for what is on its way.
 */
export function useReview(host: ReviewHost, pictures: File[]) {
  const { busy, failure, ask, drop } = useRequest()
  const notice = ref('')

  /** Tells whether it was done. Nothing begins while something else is at work. */
  async function run(work: (current: Current) => Promise<unknown>, otherwise: string): Promise<boolean> {
    if (busy.value) return false
    notice.value = ''
    return ask(work, otherwise)
  }

  /** Nobody waits any more for what is at work. */
  function stop() {
    drop()
    notice.value = ''
  }

  const categories = live(getCachedCategories)
  const bookableAccounts = live(() => everydayAccounts(getCachedAccounts()))
  void loadChoices()

  return {
    ...host,
    /** Those that the mode begins with, if any. */
    pictures,
    busy,
    /** What went wrong, or what else there is to say. */
    message: computed(() => failure.value || notice.value),
    say: (text: string) => void (notice.value = text),
    run,
    stop,
    categories,
    /** Those that drafts can be booked on. The first one takes what names none. */
    bookableAccounts,
  }
}

/** The book that drafts are made for. */
export async function resolveReviewBook() {
  const books = await loadBookList()
  const book = books.find(({ is_default }) => is_default) ?? books[0]
  if (!book) throw new Failure('请先创建一个账本')
  return book
}
