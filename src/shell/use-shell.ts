import { onBeforeUnmount, onMounted, reactive, useTemplateRef, watch } from 'vue'
import type { TransactionRow } from '@/ledger/types'
import { getAuthToken } from '@/link/login/credentials'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { startSyncEngine } from '@/link/sync/sync-engine'
import { notifyNativeAppReady, syncNativeAuthToken, syncNativeLedgerIdentity } from '@/platform/bridges'
import { createDisposables } from '@/platform/disposables'
import { captureIdentity } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { syncSkinWithCloud } from '@/ui/skins/use-skin'
import { followBackButton } from './back-button'
import { keepFiguresReady } from './keep-figures-ready'
import { isUserStored, ledgerUsable, promptLoginIfNeeded, refreshLoginState } from './login-state'
import { activeTab, open, prepareLayer } from './navigation'
import { followScheduledPlans } from './run-scheduled-plans'
import { applyStatusBarHeight, applyStatusBarStyle } from './status-bar'

/** What the shell calls on the view of a tab, as far as the view offers it. */
interface TabView {
  loadData?(): void
  load?(): void
  handleTransactionSaved?(row: TransactionRow, followRecordMonth: boolean): void
}

const LOGIN_KEYS = ['cq_token', 'cq_user', 'cq_remote_auth_required']
const TOKEN_TO_SHELL_AFTER = 1800

export type ShellActions = ReturnType<typeof useShell>

/** The application around its screens: the login, the record keypad, and what must happen when the page starts. */
export function useShell() {
  const view = useTemplateRef<TabView>('view')
  const keypadStart = reactive({ initialDate: '', initialType: 'EXPENSE', initialCategory: '' })
  const scope = createDisposables()

  const openKeypadWithDefaults = () => openKeypadOn('')

  /** Without a date the keypad begins with today. */
  function openKeypadOn(initialDate: string) {
    if (!ledgerUsable.value) {
      open.login = true
      return
    }
    const prefersIncome = getCachedPreferences().default_trans_type === 'INCOME'
    Object.assign(keypadStart, {
      initialDate,
      initialType: prefersIncome ? 'INCOME' : 'EXPENSE',
      initialCategory: '',
    })
    open.keypad = true
  }

  function recordSaved(row: TransactionRow) {
    if (!ledgerUsable.value) return
    view.value?.handleTransactionSaved?.(row, true)
    showToast('已保存')
    refreshAllViews(true)
  }

  function refreshAllViews(skipHome = false) {
    if (!skipHome || activeTab.value !== 'detail') {
      view.value?.loadData?.()
      view.value?.load?.()
    }
    void syncSkinWithCloud()
  }

  function loginSucceeded() {
    refreshLoginState()
    open.login = false
    refreshAllViews()
  }

  function openKeypadByKeyboard(event: KeyboardEvent) {
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'n') return
    event.preventDefault()
    openKeypadWithDefaults()
  }

  async function openLedger() {
    try {
      await ensureRepositoryReady()
      scope.add(startSyncEngine())
    } catch (error) {
      console.warn('本地存储初始化失败:', error)
      void showAppAlert('无法读取本地账本，请检查浏览器存储权限后重新打开应用。', '本地存储不可用', '⚠️')
    }
  }

  async function start() {
    refreshLoginState()
    scope.on(window, 'auth:remote-expired', refreshLoginState)
    scope.on(window, 'auth:login', refreshLoginState)
    scope.on(window, 'storage', ({ key }: StorageEvent) => {
      if (key === null || LOGIN_KEYS.includes(key)) refreshLoginState()
    })
    notifyNativeAppReady()
    applyStatusBarHeight()

    await openLedger()
    prepareLayer('keypad')

    scope.on(window, 'keydown', openKeypadByKeyboard)
    followBackButton(scope)
    followScheduledPlans(scope, refreshAllViews)
    keepFiguresReady(scope)
    scope.on(window, 'sync:completed', () => refreshAllViews(true))
    scope.on(window, 'auth:reauthenticate', () => (open.login = true))
    scope.on(window, 'auth:login-success', loginSucceeded)
    scope.on(window, 'auth:logout', () => {
      refreshLoginState()
      open.login = true
    })
    for (const event of ['auth:login', 'auth:login-success', 'auth:logout', 'sync:book_changed']) {
      scope.on(window, event, shareLedgerIdentity)
    }
    shareLedgerIdentity()
    notifyNativeAppReady()
    promptLoginIfNeeded()
    void syncSkinWithCloud()
    scope.timeout(() => syncNativeAuthToken(getAuthToken() ?? ''), TOKEN_TO_SHELL_AFTER)
  }

  watch(() => open.keypad, applyStatusBarStyle, { immediate: true })
  onMounted(start)
  onBeforeUnmount(scope.dispose)

  return {
    keypadStart,
    isUserStored,
    openKeypadWithDefaults,
    openKeypadOn,
    recordSaved,
    loginSucceeded,
    refreshAllViews,
  }
}

function shareLedgerIdentity() {
  const { userId, bookId } = captureIdentity()
  syncNativeLedgerIdentity(userId, bookId)
}
