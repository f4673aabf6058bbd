import { computed, reactive, shallowRef, watch } from 'vue'
import { ask } from '@/link/requests/ask'
import type { AuditQuestion } from '@/protocol/console/audit'
import { useBookChoice } from '../books/use-book-choice'
import { kept } from '../kept'
import { useGuarded } from '../privacy/use-guarded'
import { useLasting } from '../privacy/use-lasting'
import { usePrivacy } from '../privacy/use-privacy'

type TxType = NonNullable<AuditQuestion['tx_type']>

const EVERYTHING = { keyword: '', type: 'all' as TxType | 'all', startDate: '', endDate: '' }

const useFilters = kept(() => reactive({ ...EVERYTHING, pageSize: 20 }))

/** The records of all books, or of the chosen one. What is typed counts once it is searched for. */
export function useAudit() {
  const { askedBook } = useBookChoice()
  const { isPrivilegeUnlocked } = usePrivacy()
  const filters = useFilters()
  const question = shallowRef<AuditQuestion>({})
  /** Where each page begins. It is told with the page before. */
  const cursors: (string | undefined)[] = []

  function search() {
    question.value = {
      keyword: filters.keyword.trim() || undefined,
      tx_type: filters.type === 'all' ? undefined : filters.type,
      start_date: filters.startDate || undefined,
      end_date: filters.endDate || undefined,
      book_id: askedBook.value,
      page_size: filters.pageSize,
      page: 1,
    }
  }

  // The server heeds no keyword while the notes are masked.
  function forgetKeyword() {
    if (isPrivilegeUnlocked.value) return
    filters.keyword = ''
    if (question.value.keyword) search()
  }

  forgetKeyword()
  search()
  watch(askedBook, search)
  watch(isPrivilegeUnlocked, forgetKeyword)

  const { answer, busy, failure, again } = useGuarded((signal) =>
    ask('GET /api/admin/transactions', { query: question.value }, '获取流水审计失败', { signal }),
  )
  const last = useLasting(answer)
  const shown = computed(() => last.value?.data)
  const txPage = computed(() => shown.value?.page ?? 1)
  /** Without a count, as far as one has come. */
  const txTotal = computed(() => {
    const { total, items = [] } = shown.value ?? {}
    return total ?? (txPage.value - 1) * question.value.page_size! + items.length
  })
  const txTotalPages = computed(
    () => shown.value?.total_pages ?? txPage.value + Number(shown.value?.has_more ?? false),
  )

  function goToTxPage(page: number) {
    if (page === txPage.value + 1) cursors[page] = shown.value?.next_cursor
    question.value = { ...question.value, page, cursor: cursors[page] }
  }

  function requestTxTotal() {
    question.value = { ...question.value, pagination: 'page', page: 1, cursor: undefined }
  }

  function handleResetTxSearch() {
    Object.assign(filters, EVERYTHING)
    search()
  }

  return {
    filters,
    isPrivilegeUnlocked,
    allTxList: computed(() => shown.value?.items),
    txPage,
    txTotal,
    txTotalPages,
    txTotalExact: computed(() => shown.value?.total_is_exact ?? false),
    txLoading: busy,
    txError: failure,
    loadTransactions: again,
    search,
    goToTxPage,
    requestTxTotal,
    handleResetTxSearch,
  }
}
