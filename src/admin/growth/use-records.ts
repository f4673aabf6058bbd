import { computed, proxyRefs } from 'vue'
import type { GrowthPage } from '@/protocol/console/growth'
import { useGuarded } from '../privacy/use-guarded'
import { useLasting } from '../privacy/use-lasting'
import { useSearch } from '../table/use-search'

export type Records<Choice extends string> = ReturnType<typeof useRecords<Choice, unknown, unknown>>

/** What is looked for. An empty choice means all. */
interface Filters<Choice extends string> {
  search: string
  choice: Choice | ''
}

interface Question<Choice extends string> {
  page: number
  search?: string
  choice?: Choice
}

/**
 * The invitations or the downloads, page by page. What is typed counts once it is searched for. The page that is named is
 * always the one that is shown, also when the next one could not be read.
 */
export function useRecords<Choice extends string, Row, Stats>(
  filters: Filters<Choice>,
  request: (question: Question<Choice>, signal: AbortSignal) => Promise<GrowthPage<Row, Stats>>,
) {
  const { question, search, turnTo } = useSearch(() => ({
    search: filters.search.trim() || undefined,
    choice: filters.choice || undefined,
  }))

  function reset() {
    Object.assign(filters, { search: '', choice: '' })
    search()
  }

  const { answer, busy, failure, again } = useGuarded((signal) => request(question.value, signal))

  return proxyRefs({
    filters,
    isFiltered: computed(() => Boolean(filters.search || filters.choice)),
    shown: useLasting(answer),
    busy,
    failure,
    again,
    load: search,
    turnTo,
    reset,
  })
}
