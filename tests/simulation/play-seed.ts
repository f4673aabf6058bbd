import { loadPage } from './load-page'
import { simulate } from './simulate'

export interface Outcome {
  /** All that happened, line by line. */
  story: string[]
  /** What went wrong, how it came about, and how to see it again. */
  failure?: string
}

export type PlaySeed = (seed: number) => Promise<Outcome>

export async function prepareSeeds(): Promise<PlaySeed> {
  const startPage = await loadPage()
  return async (seed) => {
    const { story, failure } = await simulate(seed, startPage)
    if (!failure) return { story: story.lines }
    const again = `Seed ${seed} fails. Its whole story: npm run simulate -- --seed ${seed}`
    return { story: story.lines, failure: `${story.explain(failure)}\n${again}` }
  }
}
