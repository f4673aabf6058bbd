import { ref } from 'vue'
import { fetchAuthConfig } from '@/link/login/sign-in'
import type { AuthConfig, StoredUser } from '@/protocol/people'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useRequest } from '@/ui/use-request'
import { readLastAccount } from './last-account'

/** `password` asks for the password of the last account only, `custom_login` for account and password. */
export type LoginScreen = 'password' | 'custom_login' | 'sms' | 'register'

/** A server that doesn't speak of WeChat offers it. */
type Offers = AuthConfig & { wechat_enabled?: boolean }

export type LoginSheet = ReturnType<typeof useLoginSheet>

/** What all screens of the login share. */
export function useLoginSheet(signedIn: (user: StoredUser) => void) {
  const lastAccount = ref(readLastAccount())
  const screen = ref<LoginScreen>(firstScreen())
  const agreed = ref(true)
  const { busy, failure, act } = useRequest()
  const offers = ref<Offers>({ sms_enabled: false, allow_password_register: true })

  async function refresh() {
    lastAccount.value = readLastAccount()
    if (!lastAccount.value) screen.value = 'custom_login'
    offers.value = await fetchAuthConfig()
  }

  function firstScreen(): LoginScreen {
    return lastAccount.value ? 'password' : 'custom_login'
  }

  /** While one screen's request runs, no other is sent. `otherwise` is told of a failure without words of its own. */
  const onlyOnce =
    (submit: () => Promise<void>, failed: (sentence: string) => void, otherwise?: string) => async () => {
      await act(submit, otherwise)
      if (failure.value) failed(failure.value)
    }

  return {
    lastAccount,
    screen,
    agreed,
    busy,
    offers,
    refresh,
    onlyOnce,
    signedIn,
    goTo: (next: LoginScreen) => (screen.value = next),
    goBack: () => (screen.value = firstScreen()),
  }
}

/** Shows a message without waiting for the person to close it. */
export function tell(message: string, title: string, icon: string) {
  void showAppAlert(message, title, icon)
}
