/*
 * Turns a set of log filters into a paged request and hands the page what came back. The filters
 * become the question of `useSearch`, the question becomes the query of the guarded request, and
 * rows, totals and summary are read from `last`, which follows the answer.
 */
import { computed, reactive } from 'vue'
import { ask } from '@/link/requests/ask'
import { kept } from '../../../kept'
import { useGuarded } from '../../../privacy/use-guarded'
import { useLasting } from '../../../privacy/use-lasting'
import { useSearch } from '../../../table/use-search'

const EVERYTHING = { keyword: '', capability: 'all', status: 'all' as 'all' | 'SUCCESS' | 'FAILED' }

const useFilters = kept(() => reactive({ ...EVERYTHING, pageSize: 15 }))

/** Who asked which model for what. */
export function useCallLog() {
  const aiLogFilters = useFilters()
  const { question, search, searchSoon, turnTo } = useSearch(() => {
    const { keyword, capability, status, pageSize } = aiLogFilters
    // What does not narrow the search becomes undefined: a keyword of spaces only, or a choice of
    // 'all'.
    return {
      page_size: pageSize,
      keyword: keyword.trim() || undefined,
      capability: capability === 'all' ? undefined : capability,
      status: status === 'all' ? undefined : status,
    }
  })

  function resetAILogsFilter() {
    // `pageSize` is not part of `EVERYTHING`, so the chosen page size outlives a reset.
    Object.assign(aiLogFilters, EVERYTHING)
    search()
  }

  const { answer, busy, failure, again } = useGuarded((signal) =>
    ask('GET /api/v1/admin/ai/logs', { query: question.value }, '获取 AI 调用审计日志失败', { signal }),
  )
  const last = useLasting(answer)

  // A total of 0 pages, or none known yet, is given as 1, so that the pager can say page 1 of 1.
  return {
    aiLogFilters,
    isFiltered: computed(() => {
      const { keyword, capability, status } = aiLogFilters
      return Boolean(keyword) || capability !== 'all' || status !== 'all'
    }),
    aiLogsLoading: busy,
    failure,
    aiAuditLogs: computed(() => last.value?.items),
    aiAuditTotal: computed(() => last.value?.total ?? 0),
    aiAuditPage: computed(() => question.value.page ?? 1),
    aiAuditTotalPages: computed(() => last.value?.total_pages || 1),
    aiAuditSummary: computed(() => last.value?.summary),
    again,
    loadAIAuditLogs: search,
    onAiLogKeywordInput: searchSoon,
    turnTo,
    resetAILogsFilter,
  }
}
