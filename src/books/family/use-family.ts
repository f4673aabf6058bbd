/*
 * Gathers what the family page shows: the active book, its members, and the settlement report of
 * the chosen month. Members and report are asked for separately and may arrive in either order, so
 * people is computed from whichever is there and prefers the report. Busy state and failure of the
 * two are merged into one each, and load asks for both again.
 */
import { computed, watch } from 'vue'
import { formatLocalMonth } from '@/ledger/calendar'
import { monthAfter } from '@/ledger/dates'
import { moneyWithSign } from '@/ledger/money-text'
import { getCachedBooks, loadBookList } from '@/link/books/books'
import { fetchFamilyBookMembers } from '@/link/books/members'
import { fetchBookSettlement } from '@/link/books/settlement'
import { storedUserId } from '@/platform/app-storage'
import { getActiveBookId } from '@/storage/active-book'
import { live } from '@/storage/live'
import { useAnswer } from '@/ui/use-answer'
import { useShownPeriod } from '@/ui/use-shown-period'
import type { FamilyMember } from './member-texts'

/** The people of the active book, and how one month stands between them. */
export function useFamily() {
  const book = live(() => getCachedBooks().find(({ id }) => id === getActiveBookId()))
  const month = useShownPeriod('family month', () => formatLocalMonth())

  const membership = useAnswer(() => ofBook(fetchFamilyBookMembers))
  // The month is read when the question is put, so asking again uses the month shown by then.
  const settlement = useAnswer(() => ofBook((id) => fetchBookSettlement(id, month.value)))
  const { answer: members } = membership
  const { answer: report } = settlement

  function load() {
    void membership.again()
    void settlement.again()
  }

  // Other pages know from the list of books how many they are.
  watch(members, (now) => void (now && now.length !== book.value?.member_count && loadBookList()))

  const people = computed<FamilyMember[]>(() => {
    // While members are undefined this map is empty, which is why has_left also checks that they
    // have arrived.
    const here = new Map(members.value?.map((member) => [member.user_id, member]))
    if (report.value) {
      const { members: all, awaited = [] } = report.value
      return all.map((figures) => ({
        ...figures,
        figures,
        is_me: figures.user_id === storedUserId(),
        has_left: members.value !== undefined && !here.has(figures.user_id),
        is_awaited: awaited.some(({ user_id }) => user_id === figures.user_id),
      }))
    }
    // Until the report is there, the members alone are listed, with alias and avatar renamed to
    // the report's field names and without figures.
    return [...here.values()].map(({ member_alias: name, avatar_emoji: emoji, ...member }) => ({
      ...member,
      name,
      emoji,
      has_left: false,
      is_awaited: false,
    }))
  })

  const currency = computed(() => book.value?.currency ?? 'CNY')

  /** In the book's own currency. A figure that is still on its way is a dash. */
  const money = (amount?: number) => (amount === undefined ? '—' : moneyWithSign(amount, currency.value))

  return {
    book,
    month,
    members,
    report,
    people,
    loading: computed(() => membership.busy.value || settlement.busy.value),
    failure: computed(() => membership.failure.value || settlement.failure.value),
    load,
    currency,
    money,
    // Takes a step relative to the shown month: -1 goes back one, 1 goes forward one.
    stepMonth: (months: 1 | -1) => (month.value = monthAfter(month.value, months)),
  }
}

export type Family = ReturnType<typeof useFamily>

/**
 * Without an active book nothing is asked and the answer is undefined.
 */
function ofBook<T>(ask: (bookId: string) => Promise<T>) {
  const id = getActiveBookId()
  return id ? ask(id) : undefined
}
