import { computed, onBeforeUnmount } from 'vue'
import { formatLocalMonth } from '@/ledger/calendar'
import { shortMonthName } from '@/ledger/date-names'
import { monthOf } from '@/ledger/dates'
import { entryMoney } from '@/ledger/money-text'
import type { TransactionRow } from '@/ledger/types'
import { hasUnread } from '@/link/notices/notices'
import { deleteTransaction } from '@/link/records/entries'
import { useFirstDownload } from '@/link/sync/first-download'
import { syncNow } from '@/link/sync/sync-engine'
import { androidBridge, askShell } from '@/platform/bridges'
import { createDisposables } from '@/platform/disposables'
import { ensureRepositoryReady } from '@/storage/session'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useHiddenAmounts } from '@/ui/money/hidden-amounts'
import { forget } from '@/ui/outlast'
import type { PullDone } from '@/ui/list/use-pull'
import { currentTheme } from '@/ui/skins/worn-skin'
import { bookEntry, calendarEntry } from '@/ui/stored-switch'
import { useDeed } from '@/ui/use-deed'
import { entryTitle } from './entry-texts'
import { createHomeFormatters } from './home-formatters'
import type { HomeDestination, LedgerHomeActions, LedgerHomeModel } from './ledger-home'
import { useHomeDialogs } from './use-home-dialogs'
import { useListTouch } from './use-list-touch'
import { useMonthLedger } from './use-month-ledger'
import { useSyncChip } from './use-sync-chip'

/** The home tab: what its page shows, what can be done there, and what the application may ask of it. */
export function useLedgerHome(navigate: (to: HomeDestination) => void) {
  const dialogs = useHomeDialogs()
  const touch = useListTouch(() => void ledger.loadPreviousMonth())
  const isUserBusy = () => touch.isInteracting() || dialogs.isAnyOpen()
  const ledger = useMonthLedger(isUserBusy)
  const { selectedYearMonth, summary, activeBook, loadData } = ledger
  const { hidden, toggle } = useHiddenAmounts()
  const { attempt } = useDeed()
  const { isAwaited: isBookAwaited } = useFirstDownload()
  const { syncLabel, isLoginDue, syncDotClass } = useSyncChip()

  const m = computed<LedgerHomeModel>(() => ({
    currentTheme: currentTheme.value,
    activeBook: activeBook.value,
    namesBook: bookEntry.isOn(),
    syncLabel: syncLabel.value,
    isLoginDue: isLoginDue.value,
    syncDotClass: syncDotClass.value,
    hasUnreadNotifications: hasUnread.value,
    currentYear: selectedYearMonth.value.slice(0, 4),
    currentMonth: selectedYearMonth.value.slice(5),
    isHideAmount: hidden.value,
    hidesCalendar: !calendarEntry.isOn(),
    summary: isBookAwaited.value ? summary.value && { days: summary.value.days } : summary.value,
    isBookAwaited: isBookAwaited.value,
    localReadError: ledger.localReadError.value,
    loading: !summary.value,
    hasOlderMonths: ledger.hasOlderMonths.value,
    loadingOlder: ledger.loadingOlder.value,
    nextMonthToLoadLabel: shortMonthName(ledger.nextOlderMonth.value, selectedYearMonth.value),
    selectedYearMonth: selectedYearMonth.value,
    listScope: ledger.listScope.value,
    isSharedBook: Boolean(activeBook.value?.is_shared) || (activeBook.value?.creators?.length ?? 1) > 1,
  }))

  const a: LedgerHomeActions = {
    ...touch.bindings,
    openMonthPicker: () => (dialogs.showMonthPicker.value = true),
    toggleHideAmount: toggle,
    handlePullRefresh,
    reloadPageAfterReadError: () => location.reload(),
    loadPreviousMonth: ledger.loadPreviousMonth,
    openEdit,
    openSync: () => navigate('open-sync'),
    openSearch: () => (dialogs.showSearchModal.value = true),
    openCalendar: () => (dialogs.showCalendarModal.value = true),
    remove,
    navigate,
  }

  const f = createHomeFormatters({ hidden, activeBook, selectedYearMonth, summary })

  async function handlePullRefresh(done: PullDone) {
    try {
      await ensureRepositoryReady()
      if (!navigator.onLine) return done('已读取本地账本')
      void loadData()
      void syncNow()
      done(isBookAwaited.value ? '正在取回您的账本…' : '账本已刷新')
    } catch (error) {
      console.warn('[DetailView] Pull to refresh error:', error)
      done('本地读取未完成，请重试')
    }
  }

  async function openEdit(chosen: TransactionRow) {
    const row = await ledger.asItStands(chosen)
    if (row) dialogs.openEdit(row)
  }

  async function remove(chosen: TransactionRow) {
    const row = await ledger.asItStands(chosen)
    if (!row) return
    const isConfirmed = await showAppConfirm(
      `确定删除该笔 「${entryTitle(row)}」 ${entryMoney(row)} 的记账流水吗？30 天内可在「数据恢复」中找回。`,
      '删除记账流水',
      '🗑️',
      '确认删除',
      '取消',
    )
    if (!isConfirmed) return
    const deed = () => {
      ledger.removeTransactionOptimistically(row.id)
      return deleteTransaction(row.id)
    }
    const isDeleted = await attempt('删除失败', deed, undefined, row.id)
    if (!isDeleted) return ledger.removeTransactionOptimistically('')
    askShell(() => androidBridge()?.notifyWidgetsRefresh?.())
    showToast('该笔记账流水已安全删除。')
  }

  /** The record is in the ledger, and so in the list of its month. */
  async function handleTransactionSaved(row?: TransactionRow, followRecordMonth = false) {
    const month = followRecordMonth && row ? monthOf(row.trans_date) : selectedYearMonth.value
    if (month !== selectedYearMonth.value) await loadData(month)
  }

  let currentMonth = formatLocalMonth()

  /** Whoever looked at the current month finds the new one after the turn of the month. */
  function returnToPage() {
    if (document.visibilityState === 'hidden') return
    const formerMonth = currentMonth
    currentMonth = formatLocalMonth()
    const isFollowing = selectedYearMonth.value === formerMonth && !isUserBusy()
    if (currentMonth !== formerMonth && isFollowing) void ledger.setTargetYearMonth(currentMonth)
  }

  const { on, dispose } = createDisposables()
  on(document, 'visibilitychange', returnToPage)
  on(window, 'focus', returnToPage)
  onBeforeUnmount(dispose)
  // What was searched for and the day in the calendar stay as long as this tab does.
  onBeforeUnmount(() => ['search', 'calendar'].forEach(forget))

  return {
    m,
    a,
    f,
    dialogs,
    monthsWithRecords: ledger.monthsWithRecords,
    loadData,
    setTargetYearMonth: ledger.setTargetYearMonth,
    removeTransactionOptimistically: ledger.removeTransactionOptimistically,
    handleTransactionSaved,
  }
}
