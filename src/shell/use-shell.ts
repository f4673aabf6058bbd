import { onBeforeUnmount, onMounted, watch } from 'vue'
import { nextTurn } from '@/base/slices'
import { getAuthToken } from '@/link/login/credentials'
import { takeOverFormerProfile } from '@/link/people/own-values'
import { startSyncEngine } from '@/link/sync/sync-engine'
import { notifyNativeAppReady, syncNativeAuthToken, syncNativeLedgerIdentity } from '@/platform/bridges'
import { appLocked } from '@/platform/app-lock'
import { storedUserId } from '@/platform/app-storage'
import { createDisposables, type Disposables } from '@/platform/disposables'
import { WEB_ENTRY_ID } from '@/platform/run-mode'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity } from '@/storage/identity'
import { live } from '@/storage/live'
import { ensureRepositoryReady } from '@/storage/session'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { followBackButton } from './back-button'
import { followTagChanges, loadChoices, syncBadgesWithCloud } from './errands'
import { keypad } from './layers'
import { followLostDatabase } from './lost-database'
import { loadHelper } from './lazy-screen'
import { takeStartParameters } from './links/start-parameters'
import { loginSucceeded, promptLoginIfNeeded, reader, refreshLoginState } from './login-state'
import { open, show } from './navigation'
import { openKeypadWithDefaults } from './record-entry'
import { refreshAllViews } from './refresh-views'
import { followScheduledPlans } from './run-scheduled-plans'
import { syncSkinWithCloud } from './skin/use-skin'
import { applyStatusBarHeight, applyStatusBarStyle } from './status-bar'
import { followWebEntryLogin } from './web-entry-login'

const LOGIN_KEYS = ['cq_token', 'cq_user', 'cq_remote_auth_required']
const TOKEN_TO_SHELL_AFTER = 1800

/** What must happen when the page starts, and what the application follows from then on. */
export function useShell() {
  const scope = createDisposables()
  refreshLoginState()
  watch(() => open.keypad, applyStatusBarStyle, { immediate: true })
  onMounted(() => start(scope))
  onBeforeUnmount(scope.dispose)
}

async function start(scope: Disposables) {
  const asked = takeStartParameters()
  await nextTurn()
  // The ledger of another person is here before their login is announced.
  scope.add(watch(live(storedUserId), refreshLoginState))
  scope.add(watch(reader, takeOverFormerProfile, { immediate: true }))
  scope.on(window, 'auth:remote-expired', refreshLoginState)
  followWebEntryLogin(scope)
  scope.on(window, 'auth:login', refreshLoginState)
  scope.on(window, 'storage', ({ key }: StorageEvent) => {
    if (key === null || LOGIN_KEYS.includes(key)) refreshLoginState()
  })
  notifyNativeAppReady()
  applyStatusBarHeight()
  followBackButton(scope)
  followLostDatabase(scope)

  // It must not miss the first sync.
  if (WEB_ENTRY_ID) (await loadHelper(() => import('./visitors'), 'followVisit'))(scope)
  await openLedger(scope)
  await nextTurn()
  scope.on(window, 'keydown', openKeypadByKeyboard)
  for (const event of ['sync:completed', 'online']) scope.on(window, event, refreshAllViews)
  scope.on(window, 'auth:reauthenticate', () => show('login'))
  scope.on(window, 'auth:login-success', loginSucceeded)
  scope.on(window, 'auth:logout', () => {
    refreshLoginState()
    show('login')
  })
  for (const event of ['auth:login', 'auth:login-success', 'auth:logout', 'sync:book_changed']) {
    scope.on(window, event, shareLedgerIdentity)
  }
  shareLedgerIdentity()
  promptLoginIfNeeded()
  // Behind the lock there is no token to hand over, and the shell keeps the one that it has.
  scope.timeout(() => appLocked.value || syncNativeAuthToken(getAuthToken() ?? ''), TOKEN_TO_SHELL_AFTER)

  const errands = [
    () => keypad.screen.prepare(),
    // The first record of a book may be entered without a network: by then its lists are here.
    () => scope.add(watch(live(getActiveBookId), loadChoices, { immediate: true })),
    () => followScheduledPlans(scope),
    () => loadHelper(() => import('./keep-figures-ready'), 'keepFiguresReady').then((keep) => keep(scope)),
    () => followTagChanges(scope),
    () =>
      loadHelper(() => import('./links/follow-links'), 'followLinks').then((follow) => follow(scope, asked)),
    syncSkinWithCloud,
    syncBadgesWithCloud,
    () => loadHelper(() => import('./visitors'), 'clearVisitors').then((clear) => clear()),
    () => loadHelper(() => import('./widgets'), 'followWidgets').then((follow) => follow(scope)),
    () => import('./app-version').then(({ useAppVersion }) => useAppVersion().syncAppVersion()),
    () => loadHelper(() => import('./notices'), 'followNotices').then((follow) => follow(scope)),
  ]
  // Each in a task of its own: an old phone would not answer for as long as all of them take.
  for (const run of errands) {
    await nextTurn()
    void run()
  }
}

async function openLedger(scope: Disposables) {
  try {
    await ensureRepositoryReady()
    scope.add(startSyncEngine())
  } catch (error) {
    console.warn('本地存储初始化失败:', error)
    void showAppAlert('无法读取本地账本，请检查浏览器存储权限后重新打开应用。', '本地存储不可用', '⚠️')
  }
}

function openKeypadByKeyboard(event: KeyboardEvent) {
  if (appLocked.value || !(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'n') return
  event.preventDefault()
  openKeypadWithDefaults()
}

function shareLedgerIdentity() {
  const { userId, bookId } = captureIdentity()
  syncNativeLedgerIdentity(userId, bookId)
}
