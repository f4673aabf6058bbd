import { CLUES } from '@/ledger/matching/clues'

/** A word for something that one pays for, as a pattern. */
export const THING = `(?:${CLUES.flatMap(({ word }) => (word.length > 1 ? word.toLowerCase() : [])).join('|')})`
