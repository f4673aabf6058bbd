import { ref, shallowRef, watch } from 'vue'
import { NOTHING_FOUND, withPage } from '@/link/records/found-records'
import { searchTransactions, type SearchFilters } from '@/link/records/search'
import { live } from '@/storage/live'
import { getRepositoryRevision } from '@/storage/session'
import { useRequest } from '@/ui/use-request'

const PAGE_SIZE = 100

/** The records on the device that answer the question, page by page, as the ledger stands now. */
export function useCategoryRecords(question: () => SearchFilters) {
  const filters = live(question)
  const found = shallowRef(NOTHING_FOUND)
  /** There were some since the question was asked, so that none is no gap in what the device holds. */
  const hadRecords = ref(false)
  const { busy, failure, ask } = useRequest()

  /** Reads the pages from the first one on: after a change the list keeps its length. */
  function load(pages: number) {
    return ask(async (current, signal) => {
      let list = NOTHING_FOUND
      do {
        const place = { page: list.pages + 1, page_size: PAGE_SIZE }
        list = withPage(list, await current(searchTransactions({ ...filters.value, ...place }, signal)))
      } while (list.has_more && list.pages < pages)
      found.value = list
      hadRecords.value ||= list.total_count > 0
    }, '读取分类流水失败，请重试')
  }

  const refresh = () => load(found.value.pages)

  function loadMore() {
    if (found.value.has_more && !busy.value && !failure.value) void load(found.value.pages + 1)
  }

  watch(
    filters,
    () => {
      found.value = NOTHING_FOUND
      hadRecords.value = false
      void load(1)
    },
    { immediate: true },
  )
  watch(live(getRepositoryRevision), refresh)

  return { found, hadRecords, busy, failure, refresh, loadMore }
}
