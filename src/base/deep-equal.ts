/** Compares data: texts, numbers, lists, records, maps, sets and dates. Anything else equals only itself. */
export function deepEqual(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false
  if (Array.isArray(a) !== Array.isArray(b)) return false

  const names = Object.keys(a)
  if (names.length !== Object.keys(b).length) return false
  if (!names.length) return holdTheSame(a, b)
  return names.every((name) => Object.hasOwn(b, name) && deepEqual(member(a, name), member(b, name)))
}

const member = (record: object, name: string) => (record as Record<string, unknown>)[name]

/** What has no members by name is empty, or keeps what it holds in a way of its own. */
function holdTheSame(a: object, b: object): boolean {
  if (a instanceof Date && b instanceof Date) return a.getTime() === b.getTime()
  if (a instanceof Map && b instanceof Map) return deepEqual([...a], [...b])
  if (a instanceof Set && b instanceof Set) return deepEqual([...a], [...b])
  return isPlain(a) && isPlain(b)
}

const isPlain = (value: object) =>
  Array.isArray(value) || Object.prototype.toString.call(value) === '[object Object]'
