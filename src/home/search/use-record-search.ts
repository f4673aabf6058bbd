import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { searchTransactions, type SearchFilters } from '@/link/search'
import { createDisposables } from '@/platform/disposables'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { NOTHING_FOUND, withPage } from './found-records'
import { filtersOf, newSearchForm, type SearchForm, type SearchRange } from './search-form'

const TYPING_PAUSE = 250
const LEDGER_LEFT = ['sync:book_changed', 'auth:logout', 'auth:login']
const LEDGER_CHANGED = ['sync:outbox_changed', 'sync:delta_applied', 'entry:metadata-updated']

/** A search that follows what is typed and chosen, and the ledger itself. Only the newest question is answered. */
export function useRecordSearch(isOpen: () => boolean) {
  const form = reactive(newSearchForm())
  const found = shallowRef(NOTHING_FOUND)
  const error = ref('')
  /** How many records the last local search covered. */
  const coverage = ref(0)
  /** What is awaited: an answer to a new question, or a further page. */
  const awaited = ref<'answer' | 'page' | ''>('')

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

  /** The person's own range counts as soon as it has a day. */
  function chooseRange(range: SearchRange) {
    if (range === form.range) return
    form.range = range
    if (range !== 'CUSTOM' || form.start || form.end) restart()
  }

  function restart() {
    clear()
    if (isOpen()) void ask()
  }

  function clear() {
    cancel()
    found.value = NOTHING_FOUND
    error.value = ''
  }

  function cancel() {
    clearTimeout(typing)
    request?.abort()
    request = undefined
    awaited.value = ''
  }

  /** Asks again; what is shown stays until the answer is there, and also then when nothing of it has changed. */
  function ask() {
    question = filtersOf(form)
    return load(NOTHING_FOUND)
  }

  function refresh() {
    if (isOpen() && !typingNow()) void ask()
  }
  ...
