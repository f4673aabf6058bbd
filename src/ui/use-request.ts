import { onScopeDispose, readonly, ref } from 'vue'
import { sentenceOf } from '@/base/failure'
import { listen } from '@/platform/events'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'

/** Hands an answer on, unless nobody waits for it any more: then the work ends there. */
export type Current = <T>(answer: Promise<T>) => Promise<T>

type Work = (current: Current, signal: AbortSignal) => Promise<unknown>

const OUTDATED = Symbol('nobody waits for the answer any more')

/**
 * What a screen asks of the server, one thing at a time. `ask` is for questions: only the newest one counts, and only
 * for the user and the book that it was asked for. `act` is for deeds: a second press while the first one runs does
 * nothing. Both tell whether the work was done. `otherwise` is what the person reads of a failure without words of its
 * own.
 */
export function useRequest({ afterSync }: { afterSync?: () => void } = {}) {
  const busy = ref(false)
  const failure = ref('')
  let latest: AbortController | undefined

  async function run(work: Work, otherwise: string | undefined, tellsLate: boolean): Promise<boolean> {
    drop()
    const request = (latest = new AbortController())
    const identity = captureIdentity()
    const isWanted = () => request === latest && isIdentityCurrent(identity)
    busy.value = true
    try {
      await work(async (answer) => {
        const value = await answer
        if (!isWanted()) throw OUTDATED
        return value
      }, request.signal)
      return isWanted()
    } catch (error) {
      const isTold = error !== OUTDATED && (isWanted() || (tellsLate && request === latest))
      if (isTold) failure.value = sentenceOf(error, otherwise)
      return false
    } finally {
      if (request === latest) busy.value = false
    }
  }

  const ask = (work: Work, otherwise?: string) => run(work, otherwise, false)

  /** What became of a deed is told even to those who have turned to another book. */
  const act = async (work: Work, otherwise?: string) => !busy.value && run(work, otherwise, true)

  /** Nobody waits any more for what is on its way. */
  function drop() {
    latest?.abort()
    latest = undefined
    busy.value = false
    failure.value = ''
  }

  onScopeDispose(drop)
  if (afterSync) onScopeDispose(listen('sync:completed', afterSync))

  return { busy: readonly(busy), failure: readonly(failure), ask, act, drop }
}
