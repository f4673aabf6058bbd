import { watch } from 'vue'
import { setAdminPrivilegeToken } from '@/link/login/privileges'
import { useAnswer } from '@/ui/use-answer'
import { usePrivacy } from './use-privacy'

/**
 * `useAnswer` for what is masked until the operator unlocks it: after each unlock and each lock the answer is dropped, and
 * the question asked anew.
 */
export function useGuarded<T>(question: (signal: AbortSignal) => Promise<T> | undefined, otherwise?: string) {
  const { privilege, isPrivilegeUnlocked } = usePrivacy()
  const asked = useAnswer((signal) => {
    void privilege.value
    return question(signal)
  }, otherwise)
  // The server may have forgotten the unlock: a restart ends it.
  watch(asked.answer, (told) => {
    if (isPrivilegeUnlocked.value && hidesFigures(told)) setAdminPrivilegeToken()
  })
  return asked
}

/** An answer says so itself, or a part of it that holds the figures. */
const hidesFigures = (told: unknown) => JSON.stringify(told)?.includes('"is_masked":true')
