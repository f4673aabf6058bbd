import { computed, ref, shallowRef } from 'vue'
import { formatLocalMonth } from '@/ledger/calendar'
import { monthAfter } from '@/ledger/dates'
import type { Book, MonthView } from '@/ledger/types'
import { getCachedBooks, loadBookList } from '@/link/books/books'
import { hasStoredUser } from '@/link/login/credentials'
import {
  buildMonthBill,
  getMonthlySummaries,
  loadMonthBill,
  loadMonthlyBillSummaries,
} from '@/link/records/month-views'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { ensureRepositoryReady, isRepositoryHydrated } from '@/storage/session'
import { withMonth, withoutRecord } from './month-days'

/**
 * The records of one month with older months below it. What the device holds shows at once; the server's answer
 * follows, unless the person, the book or the month has changed meanwhile.
 */
export function useMonthLedger(isUserBusy: () => boolean) {
  const selectedYearMonth = ref(formatLocalMonth())
  const summary = shallowRef<MonthView>()
  const loading = ref(false)
  const localReadError = ref(false)
  const loadingOlder = ref(false)
  /** The oldest month in the list, with or without records. */
  const oldestMonth = ref(selectedYearMonth.value)
  /** Beyond the oldest records a month was asked for, and is empty. */
  const endReached = ref(false)
  const monthsWithRecords = ref<string[]>([])
  const activeBook = shallowRef<Book>()
  const listScope = ref('')

  /** The month that the list goes on with. */
  const nextOlderMonth = computed(() => monthAfter(oldestMonth.value, -1))
  const hasOlderRecords = computed(() => monthsWithRecords.value.some((month) => month < oldestMonth.value))
  const hasOlderMonths = computed(() => hasOlderRecords.value || !endReached.value)

  let latestLoad = 0
  let latestList = 0
  let changeAnnounced = false

  function startList(month: string) {
    latestList++
    selectedYearMonth.value = month
    oldestMonth.value = month
    endReached.value = false
    loadingOlder.value = false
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
      monthsWithRecords.value = []
      void refreshMonthsWithRecords()
      startList(selectedYearMonth.value)
    }
    return identity
  }

  /** Puts a month into the list, whose totals are those of the selected one. */
  function show(month: MonthView) {
    const totals = month.year_month === selectedYearMonth.value ? month : summary.value!
    summary.value = { ...totals, days: withMonth(summary.value?.days ?? [], month) }
  }

  async function loadData(month = selectedYearMonth.value, background = false, force = false) {
    if (background && !force && isUserBusy()) return
    const load = ++latestLoad
    const identity = takeIdentity()
    const isWanted = () => load === latestLoad && isStill(identity)
    if (month !== selectedYearMonth.value) startList(month)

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

  /** What the device holds of an older month shows at once. Where that is nothing, the server is waited for. */
  async function loadPreviousMonth() {
    if (!summary.value || loadingOlder.value || !hasOlderMonths.value) return
    const list = latestList
    const isWanted = () => list === latestList
    const held = buildMonthBill(nextOlderMonth.value)
    const isHeld = held.days.length > 0
    if (isHeld) showOlder(held)
    else loadingOlder.value = true
    try {
      const answer = await loadMonthBill(held.year_month)
      if (isWanted()) showOlder(answer)
    } catch (error) {
      if (isWanted()) console.error('Failed to load previous month transactions:', error)
    }
    if (isWanted() && !isHeld) loadingOlder.value = false
  }

  function showOlder(month: MonthView) {
    if (month.year_month < oldestMonth.value) oldestMonth.value = month.year_month
    // Without a list of months nobody knows where the records begin.
    const isLast = monthsWithRecords.value.length > 0 && !hasOlderRecords.value
    if (!month.days.length && isLast) endReached.value = true
    show(month)
  }

  function refreshFromLocal() {
    if (!isRepositoryHydrated()) return
    takeIdentity()
    monthsWithRecords.value = getMonthlySummaries().map(({ year_month }) => year_month)
    const month = buildMonthBill(selectedYearMonth.value)
    const older = monthsWithRecords.value.filter(
      (other) => other < selectedYearMonth.value && other >= oldestMonth.value,
    )
    const olderDays = older.flatMap((other) => buildMonthBill(other).days)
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
    nextOlderMonth,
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
