import type { Found } from './places'

/** A way in which people put something, and what its groups mean; nothing where they mean none. */
export type Rule<Value> = [pattern: RegExp, read: (groups: string[], today: string) => Value | undefined]

/** What a text names, in its order. The more exact rules come first: what one has read the next ones leave alone. */
export function findByRules<Value>(rules: Rule<Value>[], text: string, today: string): Found<Value>[] {
  const found: Found<Value>[] = []
  for (const [pattern, read] of rules) {
    for (const match of text.matchAll(pattern)) {
      const [start, end] = [match.index, match.index + match[0].length]
      if (found.some((other) => start < other.end && other.start < end)) continue
      const groups = match.slice(1).map((group) => group ?? '')
      const value = read(groups, today)
      if (value !== undefined) found.push({ start, end, value })
    }
  }
  return found.sort((a, b) => a.start - b.start)
}
