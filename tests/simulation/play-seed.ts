import { loadPage } from './load-page'
import { simulate, type Ending } from './simulate'

export interface Outcome {
  /** All that happened, line by line. */
  story: string[]
  /** What went wrong, how it came about, and how to see it again. */
  failure?: string
}

export type PlaySeed = (seed: number, ending?: Ending) => Promise<Outcome>

export async function prepareSeeds(): Promise<PlaySeed> {
  const startPage = await loadPage()
  return async (seed, ending) => {
    const { story, failure } = await simulate(seed, startPage, ending)
    if (!failure) return { story: story.lines }
    const which = ending ? ` --ending ${ending}` : ''
    const again = `Seed ${seed} fails. Its whole story: npm run simulate -- --seed ${seed}${which}`
    return { story: story.lines, failure: `${story.explain(failure)}\n${again}` }
  }
}
