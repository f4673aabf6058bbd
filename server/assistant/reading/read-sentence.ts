import type { AccountRow, CategoryRow } from '@/ledger/types'
import type { SentenceDraft } from '@/protocol/assistant'

/** What a sentence is understood by. */
export interface Surroundings {
  today: string
  /** The time of day, for what happens today without a time of its own. */
  now?: string
  currency: string
  categories: CategoryRow[]
  /** Of those for everyday money, the first is taken where the sentence names none. */
  accounts: AccountRow[]
}

/** Records to be checked, or a sentence for the person that says what is missing or where it is done. */
export type Understood = { drafts: SentenceDraft[] } | { question: string }

/** Understands what someone spent or earned, in the words in which they would tell a friend. */
export function readSentence(sentence: string, surroundings: Surroundings): Understood {
  throw new Error(`not yet: ${sentence} ${surroundings.today}`)
}
