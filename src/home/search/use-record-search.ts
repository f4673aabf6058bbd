import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { NOTHING_FOUND, withPage, type FoundRecords } from '@/link/records/found-records'
import { searchTransactions, type SearchFilters } from '@/link/records/search'
import { live } from '@/storage/live'
import { getRepositoryRevision } from '@/storage/session'
import { outlast } from '@/ui/outlast'
import { useAnswer } from '@/ui/use-answer'
import { filtersOf, newSearchForm, type SearchForm, type SearchRange } from './search-form'

const TYPING_PAUSE = 250

/** A search that follows what is typed and chosen, and the ledger itself. The next one begins on the device again. */
export function useRecordSearch() {
  const form = outlast('search', () => reactive(newSearchForm()))
  form.source = 'local'
  /** Further pages belong to the question that was asked, whatever has been chosen since. */
  const question = shallowRef(filtersOf(form))
  /** How many records the last search on the device covered. */
  const coverage = ref(0)
  let lastLetterAt = -Infinity
  /** What the next page is added to. From nothing the search begins anew. */
  let former = NOTHING_FOUND

  const { answer, busy, failure, again } = useAnswer(async (signal) => {
    const [filters, list] = [question.value, former]
    former = NOTHING_FOUND
    const pause = lastLetterAt + TYPING_PAUSE - performance.now()
    if (pause > 0) await new Promise((resolve) => setTimeout(resolve, pause))
    return readPage(filters, list, signal)
  }, '搜索失败，请重试')
  const found = computed(() => answer.value ?? NOTHING_FOUND)

  async function readPage(
    filters: SearchFilters,
    list: FoundRecords,
    signal: AbortSignal,
  ): Promise<FoundRecords> {
    signal.throwIfAborted()
    const place = { page: list.pages + 1, cursor: list.next_cursor }
    const page = await searchTransactions({ ...filters, ...place }, signal)
    signal.throwIfAborted()
    if (list.pages && page.revision !== list.revision) return readPage(filters, NOTHING_FOUND, signal)
    coverage.value = page.coverage_count ?? 0
    // Many a change touches no record: then the list stays, with its further pages.
    const isShown = page.revision !== undefined && page.revision === found.value.revision
    return list.pages || !isShown ? withPage(list, page) : found.value
  }

  const text = computed({
    get: () => form.text,
    set(typed) {
      lastLetterAt = performance.now()
      change({ text: typed })
    },
  })

  function change(choice: Partial<SearchForm>) {
    Object.assign(form, choice)
    restart()
  }

  /** A range of one's own begins to count with its first day. */
  function chooseRange(range: SearchRange) {
    if (range === form.range) return
    form.range = range
    if (range !== 'CUSTOM' || form.start || form.end) restart()
  }

  function restart() {
    question.value = filtersOf(form)
  }

  function loadMore() {
    if (!found.value.has_more || busy.value || failure.value) return
    former = found.value
    void again()
  }

  watch(live(getRepositoryRevision), () => form.source === 'local' && again())

  return { form, text, found, coverage, error: failure, busy, change, chooseRange, restart, loadMore }
}
