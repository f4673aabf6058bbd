export const SHORTEST_PASSWORD = 8

/** What is still missing of a new login, in the words of its dialog. */
export function findGap(name: string, password: string, words: { missing: string; short: string }) {
  if (!name.trim() || !password) return words.missing
  if (password.trim().length < SHORTEST_PASSWORD) return words.short
}
