import { computed, getCurrentScope, onScopeDispose, reactive, readonly, ref } from 'vue'
import { sentenceOf } from '@/base/failure'
import { showAppAlert } from './dialogs/dialogs'

interface Ways {
  /** The icon of the alert. */
  icon?: string
  /** The screen shows `failure` itself. Once it has closed, an alert tells all the same. */
  inPlace?: boolean
}

/**
 * What a button does: once, however often it is pressed, and a failure is told.
 *
 *   const { busy, attempt } = useDeed()
 *   attempt('转账失败', () => transfer(form))
 *
 * The alert has the title `failed` and comes wherever the person is by then: nobody shall believe that it was done.
 * `otherwise` is for a failure without words of its own. Deeds `about` different things, such as the rows of a list, run
 * beside each other. `attempt` tells whether it was done.
 */
export function useDeed({ icon = '❌', inPlace = false }: Ways = {}) {
  const running = reactive(new Set<unknown>())
  const failure = ref('')
  let isOpen = true
  if (getCurrentScope()) onScopeDispose(() => (isOpen = false))

  async function attempt(
    failed: string,
    deed: () => Promise<unknown>,
    otherwise?: string,
    about?: unknown,
  ): Promise<boolean> {
    if (running.has(about)) return false
    running.add(about)
    failure.value = ''
    try {
      await deed()
      return true
    } catch (error) {
      const reason = sentenceOf(error, otherwise)
      if (inPlace && isOpen) failure.value = reason
      else void showAppAlert(reason, failed, icon)
      return false
    } finally {
      running.delete(about)
    }
  }

  return {
    busy: computed(() => running.size > 0),
    isBusyWith: (about: unknown) => running.has(about),
    failure: readonly(failure),
    attempt,
  }
}
