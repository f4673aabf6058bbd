import { onScopeDispose, ref } from 'vue'
import { logout } from '@/link/login/change-login'
import { fetchCurrentUser } from '@/link/login/sign-in'
import { createDisposables } from '@/platform/disposables'
import { showAppAlert } from '@/ui/dialogs/dialogs'

const HEARTBEAT = 30_000

/** Whether an operator is signed in, from the login to its end. */
export function useOperator(close: () => void) {
  const isAdminLoggedIn = ref(false)
  /** Stays in its field, so that after an expired login only the password is missing. */
  const adminEmailInput = ref('')

  function handleLogout() {
    logout()
    isAdminLoggedIn.value = false
    close()
  }

  function handleAuthUnauthorized() {
    if (!isAdminLoggedIn.value) return
    isAdminLoggedIn.value = false
    void showAppAlert('管理员登录会话已过期，请重新登入', '会话过期', '🛡️')
  }

  /** The server's answer tells whether the login still stands. */
  function beat() {
    if (isAdminLoggedIn.value && document.visibilityState === 'visible') fetchCurrentUser().catch(() => {})
  }

  const { on, interval, dispose } = createDisposables()
  on(window, 'auth:unauthorized', handleAuthUnauthorized)
  on(document, 'visibilitychange', beat)
  interval(beat, HEARTBEAT)
  onScopeDispose(dispose)

  return { isAdminLoggedIn, adminEmailInput, handleLogout }
}
