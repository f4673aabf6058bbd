import { computed, ref, watch } from 'vue'
import { nextTurn } from '@/base/slices'
import { formatLocalMonth } from '@/ledger/calendar'
import { monthAfter } from '@/ledger/dates'
import type { TransactionRow } from '@/ledger/types'
import { getCachedBooks, loadBookList } from '@/link/books/books'
import { readKeptMonth } from '@/link/records/kept-month'
import { listMonthsWithRecords } from '@/link/records/month-totals'
import { buildMonthBill, loadMonthBill } from '@/link/records/month-views'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity } from '@/storage/identity'
import { live } from '@/storage/live'
import { ensureRepositoryReady, getRepositoryRevision, isRepositoryHydrated } from '@/storage/session'
import { isBookDownloaded } from '@/storage/views'
import { useAnswer } from '@/ui/use-answer'

/**
 * The records of one month with older months below it, as the device holds them. What the server adds arrives in the
 * ledger, and so in the list.
 */
export function useMonthLedger(isUserBusy: () => boolean) {
  const selectedYearMonth = ref(formatLocalMonth())
  /** The oldest month in the list, with or without records. */
  const oldestMonth = ref(selectedYearMonth.value)
  /** A record that is being deleted is out of sight until the ledger changes. */
  const leaving = ref({ id: '', revision: 0 })

  /** With another login or another book the list begins anew. */
  const listScope = live(() => {
    const { userId, bookId, generation, bookGeneration } = captureIdentity()
    return JSON.stringify([userId, bookId, generation, bookGeneration])
  })
  const activeBook = live(() => getCachedBooks().find(({ id }) => id === getActiveBookId()))
  const monthsWithRecords = live(listMonthsWithRecords)
  const held = live(() => {
    if (!isRepositoryHydrated()) return undefined
    const { id, revision } = leaving.value
    const without = revision === getRepositoryRevision() ? id : undefined
    const [newest, oldest] = [selectedYearMonth.value, oldestMonth.value]
    const older = monthsWithRecords.value.filter((month) => month < newest && month >= oldest)
    const months = [newest, ...older].map((month) => buildMonthBill(month, without))
    return { ...months[0]!, days: months.flatMap(({ days }) => days) }
  })
  const kept = live(() => (isRepositoryHydrated() ? undefined : readKeptMonth(selectedYearMonth.value)))
  /** Until the ledger has been read, the month stands as it was last seen here. */
  const summary = computed(() => held.value ?? (isUnreadable.value ? undefined : kept.value))

  /** The month that the list goes on with. */
  const nextOlderMonth = computed(() => monthAfter(oldestMonth.value, -1))
  /** The list ends below its records with an empty month, when the device knows of none before that. */
  const hasOlderMonths = live(() => {
    const first = monthsWithRecords.value.at(-1)
    if (!first) return !isBookDownloaded()
    return first <= oldestMonth.value || oldestMonth.value === selectedYearMonth.value
  })

  // A sync brings every record, but not what has become of the book itself, nor who has joined the family.
  useAnswer(() => nextTurn().then(loadBookList))
  /** The ledger of this device could not be opened. */
  const isUnreadable = ref(false)
  /** An older month of which the device holds nothing, while the server is asked for it. */
  const awaited = ref('')

  async function loadData(month = selectedYearMonth.value, background = false, force = false) {
    if (background && !force && isUserBusy()) return
    if (month !== selectedYearMonth.value) startList(month)
    const scope = listScope.value
    const isRead = await bringMonth(month)
    if (scope === listScope.value) isUnreadable.value = !isRead
  }

  function setTargetYearMonth(month: string) {
    startList(month)
    return loadData()
  }

  function startList(month: string) {
    selectedYearMonth.value = month
    oldestMonth.value = month
    awaited.value = ''
  }

  /** What the device holds of an older month shows at once. Where that is nothing, the server is waited for. */
  async function loadPreviousMonth() {
    if (awaited.value || !hasOlderMonths.value) return
    const month = nextOlderMonth.value
    if (monthsWithRecords.value.includes(month)) {
      oldestMonth.value = month
      return void bringMonth(month)
    }
    awaited.value = month
    const isRead = await bringMonth(month)
    // The list may have begun anew meanwhile.
    if (awaited.value !== month) return
    awaited.value = ''
    if (isRead) oldestMonth.value = month
  }

  /** The record as the ledger holds it, for whoever chose it in the list before that was read; nothing when it is gone. */
  async function asItStands(row: TransactionRow): Promise<TransactionRow | undefined> {
    if (isRepositoryHydrated()) return row
    await ensureRepositoryReady()
    return summary.value?.days.flatMap(({ items }) => items).find(({ id }) => id === row.id)
  }

  function removeTransactionOptimistically(id: string) {
    leaving.value = { id, revision: getRepositoryRevision() }
  }

  watch(listScope, () => setTargetYearMonth(selectedYearMonth.value), { immediate: true })

  return {
    selectedYearMonth,
    summary,
    /** Told only while there is nothing to show. */
    localReadError: computed(() => !summary.value && isUnreadable.value),
    hasOlderMonths,
    loadingOlder: computed(() => awaited.value !== ''),
    nextOlderMonth,
    monthsWithRecords,
    activeBook,
    listScope,
    loadData,
    loadPreviousMonth,
    setTargetYearMonth,
    asItStands,
    removeTransactionOptimistically,
  }
}

/** Tells whether it could be read. What the server adds to it arrives in the ledger, and so in the list. */
const bringMonth = (month: string) =>
  loadMonthBill(month).then(
    () => true,
    () => false,
  )
