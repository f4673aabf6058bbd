import { onScopeDispose, readonly, ref, shallowRef, watchEffect } from 'vue'
import { sentenceOf } from '@/base/failure'
import { appLocked } from '@/platform/app-lock'
import { listen } from '@/platform/events'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { live } from '@/storage/live'

/** The last one comes from another tab that has synced. */
const NEWS = ['sync:completed', 'online', 'sync:delta_applied']

/**
 * What only the server knows, as `live` is for what the device holds: asked now, and again when whatever the question
 * looks at has changed, for another user or book, and after a sync. A question that gives nothing is not asked.
 *
 *   const { answer: members } = useAnswer(() => fetchMembers(id.value))
 *
 * `otherwise` is what the person reads of a failure without words of its own. The signal ends what nobody waits for.
 */
export function useAnswer<T>(question: (signal: AbortSignal) => Promise<T> | undefined, otherwise?: string) {
  /** Nothing until the server has told. After a sync it stands until there is a newer one. */
  const answer = shallowRef<T>()
  const busy = ref(false)
  const failure = ref('')
  const owner = live(captureIdentity)
  let isLeft = false
  let latest: AbortController | undefined

  /** Tells whether there was an answer. Only the newest question counts, and only for the user and book it was asked for. */
  async function again(): Promise<boolean> {
    // A locked application has no login to ask with. Unlocked, it asks again.
    if (isLeft || appLocked.value) return false
    latest?.abort()
    const asked = (latest = new AbortController())
    const identity = captureIdentity()
    const isWanted = () => !isLeft && asked === latest && isIdentityCurrent(identity)
    failure.value = ''
    try {
      const request = question(asked.signal)
      busy.value = request !== undefined
      const told = await request
      if (!request || !isWanted()) return false
      answer.value = told
      return true
    } catch (error) {
      if (isWanted()) failure.value = sentenceOf(error, otherwise)
      return false
    } finally {
      if (asked === latest) busy.value = false
    }
  }

  watchEffect(() => {
    void owner.value
    answer.value = undefined
    void again()
  })
  for (const news of NEWS) onScopeDispose(listen(news, again))
  onScopeDispose(() => {
    isLeft = true
    latest?.abort()
  })

  return { answer, busy: readonly(busy), failure: readonly(failure), again }
}
