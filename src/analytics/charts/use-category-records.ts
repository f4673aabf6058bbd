import { computed, ref, watch } from 'vue'
import { NOTHING_FOUND, withPage } from '@/link/records/found-records'
import { searchTransactions, type SearchFilters } from '@/link/records/search'
import { live } from '@/storage/live'
import { getRepositoryRevision } from '@/storage/session'
import { useAnswer } from '@/ui/use-answer'

const PAGE_SIZE = 100

/** The records on the device that answer the question, page by page, as the ledger stands now. */
export function useCategoryRecords(question: () => SearchFilters) {
  const filters = live(question)
  /** There were some since the question was asked, so that none is no gap in what the device holds. */
  const hadRecords = ref(false)
  /** After a change the list keeps its length. */
  let pages = 1

  const { answer, busy, failure, again } = useAnswer(async (signal) => {
    const wanted = filters.value
    let list = NOTHING_FOUND
    do {
      const place = { page: list.pages + 1, page_size: PAGE_SIZE }
      list = withPage(list, await searchTransactions({ ...wanted, ...place }, signal))
    } while (list.has_more && list.pages < pages)
    hadRecords.value ||= list.total_count > 0
    return list
  }, '读取分类流水失败，请重试')
  const found = computed(() => answer.value ?? NOTHING_FOUND)

  function loadMore() {
    if (!found.value.has_more || busy.value || failure.value) return
    pages = found.value.pages + 1
    void again()
  }

  watch(filters, () => {
    hadRecords.value = false
    pages = 1
  })
  watch(live(getRepositoryRevision), again)

  return { found, hadRecords, busy, failure, refresh: again, loadMore }
}
