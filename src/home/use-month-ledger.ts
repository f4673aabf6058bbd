import { ref, shallowRef } from 'vue'
import { formatLocalMonth } from '@/ledger/calendar'
import { monthAfter, monthOf } from '@/ledger/dates'
import type { Book, MonthView } from '@/ledger/types'
import { getCachedBooks, loadBookList } from '@/link/books'
import { hasStoredUser } from '@/link/login/credentials'
import {
  buildMonthBill,
  getMonthlySummaries,
  loadMonthBill,
  loadMonthlyBillSummaries,
} from '@/link/month-views'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { ensureRepositoryReady, isRepositoryHydrated } from '@/storage/session'
import { aboveOlderDays, withoutRecord } from './month-days'

/**
 * The records of one month with older months below it. What the device holds shows at once; the server's answer
 * follows, unless the person, the book or the month has changed meanwhile.
 */
export function useMonthLedger(isUserBusy: () => boolean) {
  const selectedYearMonth = ref(formatLocalMonth())
  const summary = shallowRef<MonthView>()
  const loading = ref(false)
  const localReadError = ref(false)
  const hasOlderMonths = ref(true)
  const loadingOlder = ref(false)
  /** The oldest month in the list, with or without records. */
  const oldestMonth = ref(selectedYearMonth.value)
  const monthsWithRecords = ref<string[]>([])
  const activeBook = shallowRef<Book>()
  const listScope = ref('')

  let latestLoad = 0
  let latestList = 0
  let changeAnnounced = false

  function startList(month: string) {
    latestList++
    selectedYearMonth.value = month
    oldestMonth.value = month
    hasOlderMonths.value = true
    summary.value = undefined
  }

  /** Records of another login or another book never stay in the list. */
  function takeIdentity(): SessionIdentity {
    const identity = captureIdentity()
    const { userId, bookId, generation, bookGeneration } = identity
    const scope = JSON.stringify([userId, bookId, generation, bookGeneration])
    if (scope !== listScope.value) {
      listScope.value = scope
      activeBook.value = getCachedBooks().find(({ id }) => id === bookId)
      startList(selectedYearMonth.value)
    }
    return identity
  }

  const show = (month: MonthView) => (summary.value = aboveOlderDays(month, summary.value?.days))

  async function loadData(month = selectedYearMonth.value, background = false, force = false) {
    if (background && !force && isUserBusy()) return
    const load = ++latestLoad
    const identity = takeIdentity()
    const isWanted = () => load === latestLoad && isStill(identity)
    if (month !== selectedYearMonth.value) startList(month)
    else if (!background) hasOlderMonths.value = true

    if (!isRepositoryHydrated()) {
      loading.value = !summary.value
      try {
        await ensureRepositoryReady()
      } catch (error) {
        console.warn('[Detail] 本机账目读取失败:', error)
        if (isWanted()) {
          loading.value = false
          localReadError.value = true
        }
        return
      }
      if (!isWanted()) return
    }
    localReadError.value = false
    loading.value = false
    if (!summary.value || force) show(buildMonthBill(month))

    if (!hasStoredUser() || !navigator.onLine) return
    void refreshActiveBook(isWanted)
    try {
      const answer = await loadMonthBill(month)
      if (isWanted()) show(answer)
    } catch (error) {
      if (isWanted()) console.error('[Detail] 云端月账单读取失败:', error)
    }
  }

  async function refreshActiveBook(isWanted: () => boolean) {
    const books = await loadBookList().catch(() => undefined)
    if (books && isWanted()) activeBook.value = books.find(({ id }) => id === captureIdentity().bookId)
  }

  async function loadPreviousMonth() {
    if (loadingOlder.value || !hasOlderMonths.value) return
    const list = latestList
    const month = monthAfter(oldestMonth.value, -1)
    loadingOlder.value = true
    try {
      const { days } = await loadMonthBill(month)
      if (list !== latestList || !summary.value) return
      oldestMonth.value = month
      if (days.length) summary.value = { ...summary.value, days: [...summary.value.days, ...days] }
      else hasOlderMonths.value = mayHoldRecordsBefore(month)
    } catch (error) {
      console.error('Failed to load previous month transactions:', error)
    } finally {
      loadingOlder.value = false
    }
  }

  /** Without a list of months nobody knows. */
  const mayHoldRecordsBefore = (month: string) =>
    !monthsWithRecords.value.length || monthsWithRecords.value.some((other) => other < month)

  function refreshFromLocal() {
    if (!isRepositoryHydrated()) return
    takeIdentity()
    const month = buildMonthBill(selectedYearMonth.value)
    const shownMonths = new Set(summary.value?.days.map(({ date_str }) => monthOf(date_str)))
    shownMonths.delete(selectedYearMonth.value)
    const olderDays = [...shownMonths].flatMap((older) => buildMonthBill(older).days)
    summary.value = { ...month, days: [...month.days, ...olderDays] }
    loading.value = false
  }

  /** One write is announced by several events in a row; the list is built once for all of them. */
  function onLedgerChanged() {
    if (changeAnnounced) return
    changeAnnounced = true
    queueMicrotask(() => {
      changeAnnounced = false
      refreshFromLocal()
      monthsWithRecords.value = getMonthlySummaries().map(({ year_month }) => year_month)
    })
  }

  async function refreshMonthsWithRecords() {
    const identity = captureIdentity()
    try {
      const months = await loadMonthlyBillSummaries()
      if (isStill(identity)) monthsWithRecords.value = months.map(({ year_month }) => year_month)
    } catch (error) {
      console.error('[Detail] 账单月份读取失败:', error)
    }
  }

  function setTargetYearMonth(month: string) {
    startList(month)
    return loadData(month)
  }

  function removeTransactionOptimistically(id: string) {
    if (id && summary.value) summary.value = withoutRecord(summary.value, id)
  }

  return {
    selectedYearMonth,
    summary,
    loading,
    localReadError,
    hasOlderMonths,
    loadingOlder,
    oldestMonth,
    monthsWithRecords,
    activeBook,
    listScope,
    loadData,
    loadPreviousMonth,
    refreshFromLocal,
    onLedgerChanged,
    refreshMonthsWithRecords,
    setTargetYearMonth,
    removeTransactionOptimistically,
  }
}

/** While no book was chosen yet, the choice of one changes nothing. */
const isStill = (identity: SessionIdentity) => isIdentityCurrent(identity, identity.bookId !== '')
