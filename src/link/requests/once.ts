import { codeOf } from '@/base/failure'
import { NO_ANSWER } from './api-errors'

/** After so long, whoever does the same means another deed. */
const REPEATED_WITHIN = 60 * 60_000

/** The keys of the deeds whose answer has not come. */
const unanswered = new Map<string, { key: string; sentAt: number }>()

/**
 * Whoever presses again after a lost answer means the same deed. It goes with the same key, by which the server knows it
 * again, until an answer has come.
 */
export async function once<T>(deed: string, send: (key: string) => Promise<T>): Promise<T> {
  const sentAt = performance.now()
  const former = unanswered.get(deed)
  const isRepeated = former && sentAt - former.sentAt < REPEATED_WITHIN
  const key = isRepeated ? former.key : crypto.randomUUID()
  unanswered.set(deed, { key, sentAt })
  try {
    const answer = await send(key)
    unanswered.delete(deed)
    return answer
  } catch (error) {
    if (codeOf(error) !== NO_ANSWER) unanswered.delete(deed)
    throw error
  }
}
