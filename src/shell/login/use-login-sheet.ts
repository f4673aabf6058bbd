import { computed, ref } from 'vue'
import { codeOf } from '@/base/failure'
import { fetchAuthConfig, PASSWORDS_ONLY } from '@/link/login/sign-in'
import { NO_ANSWER } from '@/link/requests/api-errors'
import type { AuthConfig, StoredUser } from '@/protocol/people'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { forgetInvitation } from './invitation'
import { readLastAccount } from './last-account'

/** `password` asks for the password of the last account only, `custom_login` for account and password. */
export type LoginScreen = 'password' | 'custom_login' | 'sms' | 'register'

export type LoginSheet = ReturnType<typeof useLoginSheet>

/** What all screens of the login share. */
export function useLoginSheet(enter: (user: StoredUser) => void) {
  const lastAccount = ref(readLastAccount())
  const screen = ref<LoginScreen>(firstScreen())
  const agreed = ref(true)
  const { busy, failure, attempt } = useDeed({ inPlace: true })
  /** Nobody can sign in now. */
  const isServerSilent = ref(false)
  const noticeSilence = <T>(request: Promise<T>) =>
    request.catch((error) => {
      if (codeOf(error) === NO_ANSWER) isServerSilent.value = true
      throw error
    })

  const { answer } = useAnswer(async () => {
    const config = await noticeSilence(fetchAuthConfig())
    isServerSilent.value = false
    return config
  })
  const offers = computed<AuthConfig>(() => answer.value ?? PASSWORDS_ONLY)

  function firstScreen(): LoginScreen {
    return lastAccount.value ? 'password' : 'custom_login'
  }

  /** Whoever has an account needs no invitation: it would make a registration of their next login. */
  function signedIn(user: StoredUser) {
    forgetInvitation()
    enter(user)
  }

  /**
   * While one screen's request runs, no other is sent. `title` heads the notice of a failure, and `otherwise` is for one
   * without words of its own.
   */
  const onlyOnce = (title: string, submit: () => Promise<void>, otherwise?: string) => async () => {
    await attempt(title, () => noticeSilence(submit()), otherwise)
    if (failure.value) tell(failure.value, title, '❌')
  }

  return {
    lastAccount,
    screen,
    agreed,
    busy,
    failure,
    offers,
    isServerSilent,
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
