import { sentenceOf } from '@/base/failure'

/** Gathers why something can't be done, so that a person reads all of it at once. `judge` gives what did not fail. */
export function collectBlockers(otherwise: string) {
  const blockers: string[] = []
  async function judge<T>(work: () => T | Promise<T>): Promise<T | undefined> {
    try {
      return await work()
    } catch (error) {
      const sentence = sentenceOf(error, otherwise)
      if (!blockers.includes(sentence)) blockers.push(sentence)
      return undefined
    }
  }
  return { blockers, judge }
}
