import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { searchTransactions, type SearchFilters } from '@/link/records/search'
import { createDisposables } from '@/platform/disposables'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { NOTHING_FOUND, withPage, type FoundRecords } from './found-records'
import { filtersOf, newSearchForm, type SearchForm, type SearchRange } from './search-form'

const TYPING_PAUSE = 250
const LEDGER_LEFT = ['sync:book_changed', 'auth:logout', 'auth:login']
const LEDGER_CHANGED = ['sync:outbox_changed', 'sync:delta_applied', 'entry:metadata-updated']

/** A search that follows what is typed and chosen, and the ledger itself. Only the newest question is answered. */
export function useRecordSearch(isOpen: () => boolean) {
  const form = reactive(newSearchForm())
  const found = shallowRef(NOTHING_FOUND)
  /** How many records the last search on the device covered. */
  const coverage = ref(0)
  const error = ref('')
  const awaited = ref<'answer' | 'further page' | ''>('')

  // Further pages belong to the question that was asked, whatever has been chosen since.
  let question: SearchFilters = {}
  let request: AbortController | undefined
  let typing: ReturnType<typeof setTimeout> | undefined

  const text = computed({
    get: () => form.text,
    set(typed) {
      form.text = typed
      clear()
      awaited.value = 'answer'
      typing = setTimeout(restart, TYPING_PAUSE)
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
    clear()
    if (!isOpen()) return
    question = filtersOf(form)
    void load(NOTHING_FOUND)
  }

  function clear() {
    cancel()
    found.value = NOTHING_FOUND
    error.value = ''
  }

  function cancel() {
    clearTimeout(typing)
    typing = undefined
    request?.abort()
    request = undefined
    awaited.value = ''
  }

  /** Goes on from the pages that are there; from none it begins anew. */
  async function load(former: FoundRecords) {
    cancel()
    const identity = captureIdentity()
    const mine = (request = new AbortController())
    const isWanted = () => mine === request && isIdentityCurrent(identity)
    awaited.value = former.pages ? 'further page' : 'answer'
    try {
      const place = { page: former.pages + 1, cursor: former.next_cursor }
      const page = await searchTransactions({ ...question, ...place }, mine.signal)
      if (!isWanted()) return
      if (former.pages && page.revision !== former.revision) return void load(NOTHING_FOUND)
      coverage.value = page.coverage_count ?? 0
      error.value = ''
      // Many an event changes no record: then the list stays, with its further pages.
      const isShown = page.revision !== undefined && page.revision === found.value.revision
      if (former.pages || !isShown) found.value = withPage(former, page)
    } catch (failure) {
      if (!isWanted()) return
      const { name, message } = failure as Error
      // The records have changed under the search.
      if (name === 'AbortError') return void load(NOTHING_FOUND)
      error.value = message || '搜索失败，请重试'
      // Without its revision the list gives way to the next answer.
      found.value = { ...found.value, has_more: false, revision: undefined }
    } finally {
      if (mine === request) cancel()
    }
  }

  function loadMore() {
    if (!awaited.value && found.value.has_more) void load(found.value)
  }

  function refresh() {
    if (isOpen() && !typing) void load(NOTHING_FOUND)
  }

  watch(
    isOpen,
    (opened) => {
      if (!opened) return cancel()
      form.source = 'local'
      restart()
    },
    { immediate: true },
  )

  const { on, dispose } = createDisposables()
  for (const event of LEDGER_LEFT) on(window, event, restart)
  for (const event of LEDGER_CHANGED) on(window, event, refresh)
  onScopeDispose(() => {
    cancel()
    dispose()
  })

  return { form, text, found, coverage, error, awaited, change, chooseRange, restart, loadMore }
}
