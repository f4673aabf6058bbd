import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { searchTransactions, type SearchFilters } from '@/link/records/search'
import { captureIdentity } from '@/storage/identity'
import { live } from '@/storage/live'
import { getRepositoryRevision } from '@/storage/session'
import { useRequest } from '@/ui/use-request'
import { NOTHING_FOUND, withPage, type FoundRecords } from '@/link/records/found-records'
import { filtersOf, newSearchForm, type SearchForm, type SearchRange } from './search-form'

const TYPING_PAUSE = 250

/** A search that follows what is typed and chosen, and the ledger itself. */
export function useRecordSearch(isOpen: () => boolean) {
  const form = reactive(newSearchForm())
  const found = shallowRef(NOTHING_FOUND)
  /** How many records the last search on the device covered. */
  const coverage = ref(0)
  const { busy, failure, ask, drop } = useRequest({ afterSync: refresh })

  // Further pages belong to the question that was asked, whatever has been chosen since.
  let question: SearchFilters = {}
  let lastLetterAt = -Infinity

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
    found.value = NOTHING_FOUND
    question = filtersOf(form)
    refresh()
  }

  function refresh() {
    if (isOpen()) void load(NOTHING_FOUND)
  }

  function loadMore() {
    if (found.value.has_more && !busy.value && !failure.value) void load(found.value)
  }

  /** Goes on from the pages that are there; from none it begins anew. */
  async function load(former: FoundRecords) {
    await ask(async (current, signal) => {
      const pause = lastLetterAt + TYPING_PAUSE - performance.now()
      if (pause > 0) await current(new Promise((resolve) => setTimeout(resolve, pause)))
      const place = { page: former.pages + 1, cursor: former.next_cursor }
      const page = await current(searchTransactions({ ...question, ...place }, signal))
      if (former.pages && page.revision !== former.revision) return refresh()
      coverage.value = page.coverage_count ?? 0
      // Many a change touches no record: then the list stays, with its further pages.
      const isShown = page.revision !== undefined && page.revision === found.value.revision
      if (former.pages || !isShown) found.value = withPage(former, page)
    }, '搜索失败，请重试')
  }

  watch(
    isOpen,
    (opened) => {
      if (opened) change({ source: 'local' })
      else drop()
    },
    { immediate: true },
  )
  watch(live(captureIdentity), restart)
  watch(live(getRepositoryRevision), () => {
    if (form.source === 'local') refresh()
  })

  return { form, text, found, coverage, error: failure, busy, change, chooseRange, restart, loadMore }
}
