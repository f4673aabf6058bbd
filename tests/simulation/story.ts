/** What happened, for whoever has to understand why a seed failed. */
export type Story = ReturnType<typeof createStory>

const ID = /\b([0-9a-f]{8})(-[0-9a-f]{4}){3}-[0-9a-f]{12}\b/g
const SHORT_ID = /\b[0-9a-f]{8}\b/g
const LAST_LINES = 15

export function createStory(now: () => number) {
  const lines: string[] = []

  function tell(who: string, ...what: unknown[]) {
    const time = new Date(now()).toISOString().slice(11, 23)
    lines.push(shorten([time, who, ...what.map(describe)].join(' ')))
  }

  /** How it ended, after all that was told of the things which the failure names, and what happened last. */
  function explain(failure: Error): string {
    // A broken promise says all by itself. Whatever else goes wrong does so somewhere.
    const message = shorten(failure.constructor === Error ? failure.message : failure.stack!)
    const things = message.match(SHORT_ID) ?? []
    const isTold = (line: string, index: number) =>
      index >= lines.length - LAST_LINES || things.some((thing) => line.includes(thing))
    return [...lines.filter(isTold), message].join('\n')
  }

  return { lines, tell, explain }
}

const shorten = (text: string) => text.replace(ID, '$1')

function describe(part: unknown): string {
  if (typeof part === 'string') return part
  return part instanceof Error ? part.message : JSON.stringify(part)
}
