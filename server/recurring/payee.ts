import { PLANNED } from '@/ledger/record-sources'

/** What differs from one charge to the next: periods, days and order numbers. */
const CHANGING =
  /\d{4}[-./年]\d{1,2}(?:[-./月]\d{1,2})?[日号月]?|\d{2,4}年|(?:\d{1,2}|[一二三四五六七八九十]{1,2})月份?|[本上这下当]个?月|\d{1,2}[日号]|第?\d+期|\d{4,}/g

const EDGES = /^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu

/** A record may carry a whole book of notes, and whoever was paid stands at their beginning. */
const BEGINNING = 200

/** The words by which notes name who was paid. The first one is the payee, the others tell what for. */
export function payeeIn(notes: string): string[] {
  const text = notes.replace(PLANNED, '').slice(0, BEGINNING).normalize('NFKC')
  const words = splitWords(text.replace(CHANGING, ' '))
  return words.length ? words : splitWords(text)
}

const splitWords = (text: string) =>
  text
    .split(/[\s,，、;；|()（）]+/)
    .map((word) => word.replace(EDGES, ''))
    .filter(Boolean)

/** What stays the same however a name is written. */
export const payeeKey = (words: string[]) => words.join('').toLowerCase()

/** Whether two keys name the same payee: people write more of a name one day, and less the other. */
export function isSamePayee(one: string, other: string): boolean {
  const [short, long] = one.length < other.length ? [one, other] : [other, one]
  return short === long || (short.length > 1 && long.includes(short))
}
