import { computed, getCurrentScope, onScopeDispose, readonly, ref, shallowReactive } from 'vue'
import { codeOf, sentenceOf } from '@/base/failure'
import { isRemoteAuthRequired } from '@/link/login/credentials'
import { LOGIN_ENDED } from '@/link/requests/api-errors'
import { announce } from '@/platform/events'
import { IS_ADMIN_CONSOLE } from '@/platform/run-mode'
import { showAppAlert, showAppConfirm } from './dialogs/dialogs'

interface Ways {
  /** The icon of the alert. */
  icon?: string
  /** The screen shows `failure` itself. Once it has closed, an alert tells all the same. */
  inPlace?: boolean
}

export type Deed = ReturnType<typeof useDeed>

/** Hands an answer on, unless the deed was given up meanwhile: then its work ends there. */
export type Current = <T>(answer: Promise<T>) => Promise<T>

/**
 * What a button does: once, however often it is pressed, and a failure is told.
 *
 *   const { busy, attempt } = useDeed()
 *   attempt('转账失败', () => transfer(form))
 *
 * The alert has the title `failed` and comes wherever the person is by then: nobody shall believe that it was done.
 * `otherwise` is for a failure without words of its own. Deeds `about` different things, such as the rows of a list, run
 * beside each other. `attempt` tells whether it was done. What it changes is read again also after a failure: only the answer
 * may have been lost.
 *
 * Leaving a screen ends no deed. `giveUp` is only for work that changes nothing elsewhere, such as reading a picture for the
 * screen: it comes no further than the next answer that it waits for by `current`, and nobody hears what became of it.
 */
export function useDeed({ icon = '❌', inPlace = false }: Ways = {}) {
  const running = shallowReactive(new Map<unknown, symbol>())
  const failure = ref('')
  let isOpen = true
  if (getCurrentScope()) onScopeDispose(() => (isOpen = false))

  async function attempt(
    failed: string,
    deed: (current: Current) => Promise<unknown>,
    otherwise?: string,
    about?: unknown,
  ): Promise<boolean> {
    if (running.has(about)) return false
    const run = Symbol(failed)
    const isWanted = () => running.get(about) === run
    running.set(about, run)
    failure.value = ''
    try {
      await deed(async (answer) => {
        const value = await answer
        if (!isWanted()) throw run
        return value
      })
      return isWanted()
    } catch (error) {
      if (!isWanted()) return false
      if (inPlace && isOpen) failure.value = sentenceOf(error, otherwise ?? failed)
      else if (codeOf(error) === LOGIN_ENDED && isRemoteAuthRequired())
        void offerLogin(sentenceOf(error), failed)
      else void showAppAlert(sentenceOf(error, otherwise), failed, icon)
      return false
    } finally {
      if (isWanted()) running.delete(about)
    }
  }

  function giveUp(about?: unknown) {
    running.delete(about)
    failure.value = ''
  }

  return {
    busy: computed(() => running.size > 0),
    isBusyWith: (about: unknown) => running.has(about),
    failure: readonly(failure),
    attempt,
    giveUp,
  }
}

async function offerLogin(sentence: string, failed: string) {
  // The operators' console shows its own login by now, and says why.
  if (IS_ADMIN_CONSOLE) return
  if (await showAppConfirm(sentence, failed, '🔒', '重新登录', '以后再说')) announce('auth:reauthenticate')
}
