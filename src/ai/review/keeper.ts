/** Keeps what must outlast the page: the first to ask begins it, and later ones find it as it was left. */
export function createKeeper() {
  const kept = new Map<() => object, object>()
  return <State extends object>(begin: () => State): State => {
    if (!kept.has(begin)) kept.set(begin, begin())
    return kept.get(begin) as State
  }
}
