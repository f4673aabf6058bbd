import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { formatLocalMonth } from '@/ledger/calendar'
import { monthAfter } from '@/ledger/dates'
import { moneyWithSign } from '@/ledger/money-text'
import { getCachedBooks, loadBookList } from '@/link/books/books'
import { fetchFamilyBookMembers } from '@/link/books/members'
import { fetchBookSettlement } from '@/link/books/settlement'
import { storedUserId } from '@/platform/app-storage'
import { listen } from '@/platform/events'
import type { BookMember } from '@/protocol/members'
import type { SettlementReport } from '@/protocol/settlement'
import { getActiveBookId } from '@/storage/active-book'
import { live } from '@/storage/live'
import { useRequest } from '@/ui/use-request'
import { useShownPeriod } from '@/ui/use-shown-period'
import type { FamilyMember } from './member-texts'

/** The people of the active book, and how one month stands between them. */
export function useFamily(isShown: () => boolean) {
  const bookId = live(getActiveBookId)
  const book = live(() => getCachedBooks().find(({ id }) => id === bookId.value))
  const month = useShownPeriod(() => formatLocalMonth(), isShown)

  const members = shallowRef<BookMember[]>()
  const report = shallowRef<SettlementReport>()
  const { busy: loading, failure, ask } = useRequest({ afterSync: load })

  // Others record, too, and what could not be read without a network can be read now.
  for (const event of ['sync:delta_applied', 'online']) onScopeDispose(listen(event, load))

  function load() {
    if (!isShown() || !bookId.value) return
    void ask(async (current) => {
      const answers = Promise.allSettled([
        fetchFamilyBookMembers(bookId.value),
        fetchBookSettlement(bookId.value, month.value),
      ])
      const [people, settlement] = await current(answers)
      if (people.status === 'fulfilled') members.value = people.value
      // Other pages know from the list of books how many they are.
      if (members.value?.length !== book.value?.member_count) void loadBookList()
      if (settlement.status === 'fulfilled') report.value = settlement.value
      const failed = [people, settlement].find(({ status }) => status === 'rejected')
      if (failed) throw (failed as PromiseRejectedResult).reason
    })
  }

  watch(
    [isShown, bookId, month],
    ([, id], [, formerId]) => {
      // What is known of one book or month never stands under the name of another.
      report.value = undefined
      if (id !== formerId) members.value = undefined
      load()
    },
    { immediate: true },
  )

  const people = computed<FamilyMember[]>(() => {
    const here = new Map(members.value?.map((member) => [member.user_id, member]))
    if (report.value) {
      return report.value.members.map((figures) => ({
        ...figures,
        figures,
        is_me: figures.user_id === storedUserId(),
        has_left: members.value !== undefined && !here.has(figures.user_id),
      }))
    }
    return [...here.values()].map(({ member_alias: name, avatar_emoji: emoji, ...member }) => ({
      ...member,
      name,
      emoji,
      has_left: false,
    }))
  })

  /** In the book's own currency. A figure that is still on its way is a dash. */
  function money(amount?: number) {
    const currency = book.value?.currency
    return amount === undefined ? '—' : moneyWithSign(amount, currency)
  }

  return {
    book,
    month,
    members,
    report,
    people,
    loading,
    failure,
    load,
    money,
    stepMonth: (months: 1 | -1) => (month.value = monthAfter(month.value, months)),
  }
}

export type Family = ReturnType<typeof useFamily>
