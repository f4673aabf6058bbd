/*
 * Searches the accounts page by page, with filters that outlive the visit to another tab. The
 * filters become a question, `useSearch` holds it with its page, and the guarded answer feeds a
 * lasting one, from which rows and pagination are taken.
 */
import { computed, reactive } from 'vue'
import { ask } from '@/link/requests/ask'
import type { PeopleQuestion } from '@/protocol/console/people'
import { kept } from '../kept'
import { useGuarded } from '../privacy/use-guarded'
import { useLasting } from '../privacy/use-lasting'
import { useSearch } from '../table/use-search'
import { useNavigation } from '../use-navigation'

/**
 * Here 'all' and '' mean no filter; `questionOf` turns both into undefined.
 */
const EVERYBODY = {
  keyword: '',
  role: 'all' as NonNullable<PeopleQuestion['role']> | 'all',
  status: '' as NonNullable<PeopleQuestion['status']> | '',
}

/** With the page from which somebody's month was opened: one returns to it. */
const useFilters = kept(() => reactive({ ...EVERYBODY, leftAt: 1 }))

/** What the server is asked by them. */
const questionOf = ({ keyword, role, status }: typeof EVERYBODY): PeopleQuestion => ({
  keyword: keyword.trim() || undefined,
  role: role === 'all' ? undefined : role,
  status: status || undefined,
})

export function useUsers() {
  const { switchTab } = useNavigation()
  const filters = useFilters()
  const { question, search, searchSoon, turnTo } = useSearch(() => questionOf(filters), filters.leftAt)
  // Must come after `useSearch` has taken the page: the return is used up once, and a later visit
  // starts at page 1.
  filters.leftAt = 1

  function resetUserSearch() {
    // Fills the same reactive object, so whoever holds `filters` sees the reset.
    Object.assign(filters, EVERYBODY)
    search()
  }

  const { answer, busy, failure, again } = useGuarded((signal) =>
    ask('GET /api/admin/users/search', { query: question.value }, '检索用户失败', { signal }),
  )
  const last = useLasting(answer)

  function drillDownToUser(id: string) {
    // The page the server last reported, or 1 before there is an answer.
    filters.leftAt = last.value?.data.page ?? 1
    switchTab('detail', id)
  }

  return {
    filters,
    userPagination: computed(() => last.value?.data),
    paginatedUsersList: computed(() => last.value?.data.items),
    isFiltered: computed(() => Boolean(filters.keyword || filters.role !== 'all' || filters.status)),
    busy,
    failure,
    again,
    doSearchUsers: search,
    handleSearchDebounced: searchSoon,
    turnTo,
    resetUserSearch,
    drillDownToUser,
  }
}
