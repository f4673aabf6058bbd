/*
 * Asks the server for crawler logs one page at a time, narrowed by job, status and keyword. The
 * filters feed a search whose question becomes the query of the request. The answer passes through
 * `useLasting` before anyone sees it, and the number of pages follows from its total.
 */
import { computed, reactive } from 'vue'
import { ask } from '@/link/requests/ask'
import type { CrawlerRunStatus } from '@/protocol/console/quotes'
import { kept } from '../../kept'
import { useGuarded } from '../../privacy/use-guarded'
import { useLasting } from '../../privacy/use-lasting'
import { useSearch } from '../../table/use-search'

const PAGE_SIZE = 15

const EVERYTHING = { job: '', status: '' as CrawlerRunStatus | '', keyword: '' }

const useFilters = kept(() => reactive({ ...EVERYTHING }))

/** What came of the jobs. What is typed counts once it is searched for. */
export function useQuoteRuns() {
  const filters = useFilters()
  // A keyword of blanks alone counts as none.
  const { question, search, turnTo } = useSearch(() => ({
    page_size: PAGE_SIZE,
    job_key: filters.job || undefined,
    status: filters.status || undefined,
    keyword: filters.keyword.trim() || undefined,
  }))

  function resetCrawlerLogFilters() {
    // Writes into the same reactive object, as a new one would leave the fields of the page bound
    // to the old.
    Object.assign(filters, EVERYTHING)
    search()
  }

  const { answer, busy, failure, again } = useGuarded((signal) =>
    ask('GET /api/admin/crawler/logs', { query: question.value }, '获取爬虫调度日志失败', { signal }),
  )
  const crawlerLogs = useLasting(answer)

  return {
    filters,
    isFiltered: computed(() => Object.values(filters).some(Boolean)),
    crawlerLogs,
    crawlerLogTotalPages: computed(() => Math.max(1, Math.ceil((crawlerLogs.value?.total ?? 0) / PAGE_SIZE))),
    loadingCrawlerLogs: busy,
    failure,
    again,
    loadCrawlerLogs: search,
    turnTo,
    resetCrawlerLogFilters,
  }
}
