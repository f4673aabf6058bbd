import { Failure } from '@/base/failure'
import type { SentenceDraft } from '@/protocol/assistant'
import { findPaid, type Paid } from './amounts/find-paid'
import { asks } from './asks'
import { findItems, partReturned } from './items'
import { blankOut } from './places'
import { plainText } from './plain-text'
import { isNotSpent, readPurpose } from './purpose'
import { ASKED, askAbout, askAgain, askForAmount, NOT_SPENT, WHERE_ELSE } from './questions'
import { itemReader } from './read-items'
import type { Surroundings } from './surroundings'
import { findDays, findRepeats } from './when/days'
import { findTimes } from './when/times'

/** Records to be checked, or a sentence for the person that says what is missing or where it is done. */
export type Understood =
  { drafts: SentenceDraft[]; question?: undefined } | { drafts?: undefined; question: string }

const LONGEST_SENTENCE = 1000
/** More than these nobody could book together. */
const MOST_RECORDS = 50
const TOO_MANY = `一次最多记 ${MOST_RECORDS} 笔，请分几次说。`

/** Understands what someone spent or earned, in the words in which they would tell a friend. */
export function readSentence(sentence: string, surroundings: Surroundings): Understood {
  if (sentence.length > LONGEST_SENTENCE) return { question: '这段话太长了，请分几次说。' }
  const text = plainText(sentence)
  // 比昨天多 20 tells of today.
  const days = findDays(text, surroundings.today).filter(({ start }) => text[start - 1] !== '比')
  const times = findTimes(text)
  const repeats = findRepeats(text, days)
  const when = [...days, ...times, ...repeats]
  const timeless = blankOut(text, when)
  const found = findPaid(timeless)
  const question = whatIsMissing(text, found, surroundings.currency)
  if (question) return { question }

  const unsummed = found.total ? blankOut(sentence, [found.total]) : sentence
  const read = itemReader(unsummed, { text, days, times, repeats }, surroundings)
  const items = findItems(timeless, found.paid, found.amounts, when).flatMap((item) =>
    partReturned(item, timeless),
  )
  const drafts: SentenceDraft[] = []
  for (const item of items) {
    try {
      drafts.push(...read(item))
    } catch (error) {
      if (!(error instanceof Failure)) throw error
      const told = sentence.slice(item.start, item.end).replace(EDGES, '')
      return { question: items.length > 1 ? askAgain(told, error.message) : error.message }
    }
  }
  return drafts.length > MOST_RECORDS ? { question: TOO_MANY } : { drafts }
}

function whatIsMissing(text: string, found: Paid, currency: string): string | undefined {
  if (asks(text)) return ASKED
  if (found.doubt) return askAbout(found)
  if (!found.paid.length) {
    const purpose = readPurpose(text, true)
    return (purpose && WHERE_ELSE[purpose]) ?? askForAmount(currency)
  }
  if (found.paid.length > MOST_RECORDS) return TOO_MANY
  return isNotSpent(text) ? NOT_SPENT : undefined
}

const EDGES = /^[\s,，;；。、]+|[\s,，;；。、]+$/g
