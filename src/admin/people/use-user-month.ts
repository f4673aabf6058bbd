/*
 * Reads one account's dashboard for a chosen month and pages through its recent transactions in
 * the browser. The account itself comes from the lasting answer, which also names the subject in
 * the navigation, while figures and records come from the current one.
 */
import { computed, ref, watch } from 'vue'
import { codeOf } from '@/base/failure'
import { formatLocalMonth } from '@/ledger/calendar'
import { NOT_FOUND } from '@/link/requests/api-errors'
import { ask } from '@/link/requests/ask'
import { kept } from '../kept'
import { useGuarded } from '../privacy/use-guarded'
import { useLasting } from '../privacy/use-lasting'
import { useNavigation } from '../use-navigation'

const PAGE_SIZE = 10

/** The next person is opened in the same month. */
const useMonth = kept(() => ref(formatLocalMonth()))

export function useUserMonth(userId: string) {
  const { subject, switchTab } = useNavigation()
  const currentUserMonth = useMonth()

  const { answer, busy, failure, again } = useGuarded((signal) => {
    // The month is read inside the question, so choosing another asks anew.
    const asked = { user: userId, query: { month: currentUserMonth.value } }
    return ask('GET /api/admin/users/:user/dashboard', asked, '获取用户详情失败', { signal }).catch(
      (error) => {
        // A link may name somebody who is not here.
        if (codeOf(error) === NOT_FOUND) switchTab('users')
        // Thrown again so that the failure still reaches `useGuarded`.
        throw error
      },
    )
  })
  /** Stays in the head of the page while another month is read. */
  const last = useLasting(answer)
  const selectedUserDetail = computed(() => last.value?.data.user)
  watch(selectedUserDetail, (user) => (subject.value = user?.username ?? ''))

  const userDetailOverview = computed(() => answer.value?.data.overview)
  const records = computed(() => userDetailOverview.value?.recent_transactions ?? [])
  // No records still make one page; 10 make one, and 11 make two.
  const userRecentTxTotalPages = computed(() => Math.max(1, Math.ceil(records.value.length / PAGE_SIZE)))
  const userRecentTxPage = ref(1)
  // New records may fill fewer pages than the one that was open.
  watch(records, () => (userRecentTxPage.value = 1))

  return {
    selectedUserDetail,
    userDetailOverview,
    currentUserMonth,
    userRecentTxPage,
    userRecentTxTotal: computed(() => records.value.length),
    userRecentTxTotalPages,
    paginatedUserRecentTxs: computed(() => {
      // Page 2 starts at index 10 and ends before 20.
      const from = (userRecentTxPage.value - 1) * PAGE_SIZE
      return records.value.slice(from, from + PAGE_SIZE)
    }),
    busy,
    failure,
    loadUserDetailData: again,
    returnToUserList: () => switchTab('users'),
  }
}
