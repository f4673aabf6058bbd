import { computed, onBeforeUnmount, onMounted } from 'vue'
import { formatLocalMonth } from '@/ledger/calendar'
import { isDate, monthOf } from '@/ledger/dates'
import type { TransactionRow } from '@/ledger/types'
import { deleteTransaction } from '@/link/records/entries'
import { syncNow } from '@/link/sync/sync-engine'
import { androidBridge, askShell } from '@/platform/bridges'
import { createDisposables } from '@/platform/disposables'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useHiddenAmounts } from '@/ui/money/hidden-amounts'
import { entryMoney } from '@/ui/money/money-text'
import type { PullDone } from '@/ui/list/use-pull'
import { useSkin } from '@/ui/skins/use-skin'
import { entryTitle } from './entry-texts'
import { createHomeFormatters } from './home-formatters'
import type { HomeDestination, LedgerHomeActions, LedgerHomeModel } from './ledger-home'
import { shortMonthName } from './month-names'
import { useHomeDialogs } from './use-home-dialogs'
import { useListTouch } from './use-list-touch'
import { useMonthLedger } from './use-month-ledger'
import { useSyncChip } from './use-sync-chip'

const LEDGER_EVENTS = [
  'sync:outbox_changed',
  'projection:updated',
  'entry:metadata-updated',
  'sync:bootstrap_completed',
  'sync:completed',
]
/** Changes from the server come in bursts. */
const AFTER_DELTA = 300

/** The home tab: what its page shows, what can be done there, and what the application may ask of it. */
export function useLedgerHome(navigate: (to: HomeDestination) => void) {
  const dialogs = useHomeDialogs()
  const touch = useListTouch(() => void ledger.loadPreviousMonth())
  const isUserBusy = () => touch.isInteracting() || dialogs.isAnyOpen()
  const ledger = useMonthLedger(isUserBusy)
  const { selectedYearMonth, summary, activeBook } = ledger
  const { hidden, toggle } = useHiddenAmounts()
  const { currentTheme } = useSkin()
  const { syncLabel, syncDotClass, openSync } = useSyncChip(() => navigate('open-review'))
  const scope = createDisposables()

  const m = computed<LedgerHomeModel>(() => ({
    currentTheme: currentTheme.value,
    activeBook: activeBook.value,
    syncLabel: syncLabel.value,
    syncDotClass: syncDotClass.value,
    currentYear: selectedYearMonth.value.slice(0, 4),
    currentMonth: selectedYearMonth.value.slice(5),
    isHideAmount: hidden.value,
    summary: summary.value,
    localReadError: ledger.localReadError.value,
    loading: ledger.loading.value,
    hasOlderMonths: ledger.hasOlderMonths.value,
    loadingOlder: ledger.loadingOlder.value,
    nextMonthToLoadLabel: shortMonthName(ledger.nextOlderMonth.value, selectedYearMonth.value),
    selectedYearMonth: selectedYearMonth.value,
    listScope: ledger.listScope.value,
    isSharedBook: Boolean(activeBook.value?.is_shared) || (activeBook.value?.member_count ?? 1) > 1,
  }))

  const a: LedgerHomeActions = {
    ...touch.bindings,
    openMonthPicker() {
      dialogs.showMonthPicker.value = true
      void ledger.refreshMonthsWithRecords()
    },
    toggleHideAmount: toggle,
    handlePullRefresh,
    reloadPageAfterReadError: () => location.reload(),
    loadPreviousMonth: ledger.loadPreviousMonth,
    openEdit: dialogs.openEdit,
    openSync,
    openSearch: () => (dialogs.showSearchModal.value = true),
    openCalendar: () => (dialogs.showCalendarModal.value = true),
    remove,
    navigate,
    destinations: ['open-budget', 'open-asset'],
  }

  const f = createHomeFormatters({ hidden, activeBook, selectedYearMonth, summary })

  let pullWork: Promise<unknown> | undefined

  async function handlePullRefresh(done: PullDone) {
    try {
      await ensureRepositoryReady()
      ledger.refreshFromLocal()
      if (!navigator.onLine) return done('已读取本地账本')
      pullWork ??= Promise.allSettled([
        ledger.loadData(selectedYearMonth.value, true, true),
        ledger.refreshMonthsWithRecords(),
        syncNow(),
      ]).then(() => (pullWork = undefined))
      done('账本已刷新')
    } catch (error) {
      console.warn('[DetailView] Pull to refresh error:', error)
      done('本地读取未完成，请重试')
    }
  }

  async function remove(row: TransactionRow) {
    const identity = captureIdentity()
    const isConfirmed = await showAppConfirm(
      `确定删除该笔 「${entryTitle(row)}」 ${entryMoney(row)} 的记账流水吗？删除后将无法恢复。`,
      '删除记账流水',
      '🗑️',
      '确认删除',
      '取消',
    )
    if (!isConfirmed || !isIdentityCurrent(identity)) return
    try {
      ledger.removeTransactionOptimistically(row.id)
      await deleteTransaction(row.id)
      askShell(() => androidBridge()?.notifyWidgetsRefresh?.())
      void ledger.loadData(selectedYearMonth.value, true)
      await showAppAlert('该笔记账流水已安全删除。', '删除成功', '✅')
    } catch (error) {
      ledger.refreshFromLocal()
      await showAppAlert(`删除失败: ${(error as Error).message}`, '操作失败', '❌')
    }
  }

  function handleTransactionSaved(row?: TransactionRow, followRecordMonth = false) {
    const date = (followRecordMonth && row?.trans_date) || ''
    return ledger.loadData(isDate(date) ? monthOf(date) : selectedYearMonth.value, true, true)
  }

  let lastSeenMonth = formatLocalMonth()

  /** Whoever looked at the current month finds the new one after the turn of the month. */
  function returnToPage() {
    if (document.visibilityState === 'hidden') return
    const formerMonth = lastSeenMonth
    lastSeenMonth = formatLocalMonth()
    const isFollowing = selectedYearMonth.value === formerMonth && !isUserBusy()
    if (lastSeenMonth !== formerMonth && isFollowing) void ledger.setTargetYearMonth(lastSeenMonth)
    else ledger.onLedgerChanged()
  }

  onMounted(() => {
    let delta: ReturnType<typeof setTimeout> | undefined
    for (const event of LEDGER_EVENTS) scope.on(window, event, ledger.onLedgerChanged)
    scope.on(window, 'sync:delta_applied', () => {
      clearTimeout(delta)
      delta = setTimeout(ledger.onLedgerChanged, AFTER_DELTA)
    })
    scope.add(() => clearTimeout(delta))
    scope.on(window, 'sync:book_changed', () => void ledger.loadData())
    scope.on(document, 'visibilitychange', returnToPage)
    scope.on(window, 'focus', returnToPage)
    void ledger.loadData()
  })
  onBeforeUnmount(scope.dispose)

  return {
    m,
    a,
    f,
    dialogs,
    monthsWithRecords: ledger.monthsWithRecords,
    loadData: ledger.loadData,
    setTargetYearMonth: ledger.setTargetYearMonth,
    removeTransactionOptimistically: ledger.removeTransactionOptimistically,
    handleTransactionSaved,
  }
}
