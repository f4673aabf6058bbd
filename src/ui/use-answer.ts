import { onScopeDispose, shallowRef, watch, watchEffect } from 'vue'
import { listen } from '@/platform/events'
import { captureIdentity } from '@/storage/identity'
import { live } from '@/storage/live'
import { useRequest } from './use-request'

/**
 * What only the server knows, as `live` is for what the device holds: asked now, and again when whatever the question
 * looks at has changed, for another user or book, and after a sync. A question that gives nothing is not asked.
 */
export function useAnswer<T>(question: (signal: AbortSignal) => Promise<T> | undefined, otherwise?: string) {
  const { busy, failure, ask } = useRequest()
  /** Nothing until the server has told. What it told stands until it tells something newer. */
  const answer = shallowRef<T>()
  const owner = live(captureIdentity)
  const turn = shallowRef(0)

  const again = () =>
    ask(async (current, signal) => {
      const asked = question(signal)
      if (asked) answer.value = await current(asked)
    }, otherwise)

  watch(owner, () => (answer.value = undefined), { flush: 'sync' })
  watchEffect(() => {
    void [owner.value, turn.value]
    void again()
  })
  for (const news of ['sync:completed', 'sync:delta_applied', 'online'])
    onScopeDispose(listen(news, () => turn.value++))

  return { answer, busy, failure, again }
}
