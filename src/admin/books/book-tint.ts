const TINTS = [
  'bg-purple-soft text-purple',
  'bg-sky-soft text-sky',
  'bg-emerald-soft text-emerald',
  'bg-amber-soft text-amber',
  'bg-rose-soft text-rose',
] as const

export const SHARED_TINT = TINTS[0]
export const PALE_TINT = 'bg-slate-soft text-slate'

/** A book has the same colours wherever it is named. */
export function tintOf(bookId: string): string {
  let hash = 0
  for (const sign of bookId) hash = (Math.imul(hash, 31) + sign.charCodeAt(0)) >>> 0
  return TINTS[hash % TINTS.length]!
}
