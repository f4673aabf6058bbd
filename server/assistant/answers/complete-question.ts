import type { Asked } from '../figures/asked'
import { amountsSaid } from '../reading/amounts-said'
import { asks } from '../reading/asks'
import { blankOut } from '../reading/places'
import { plainText } from '../reading/plain-text'
import { findPeriods } from './periods'
import { readDetails, readWish, tells, type Wish } from './read-question'
import { findSubjects, readNames } from './subject'

/** 那上个月呢, 打车呢 and 比上个月多吗 say only what is different now. */
const BEGINS = /^[\s,，]*(?:那么?|还有|(?=比))/
const ENDS = /呢?[\s?？。!！~]*$/
/** 然后呢 and 你呢 are about nothing in the book. */
const STRAY = /^(?:然后|后来|结果|别的|[你我他她它]们?)$/

/** Like 哪个分类花最多, these ask about everything, whatever was asked before. So does what follows a check-up. */
const OF_ALL = /总共|一共|合计|总计|所有|全部/

const OF_THE_BOOK: Wish[] = ['SUM', 'COMPARE', 'CHECK_UP']

/**
 * A question with what it leaves out because it was said before: after 这个月吃饭花了多少, 那上个月呢 means 上个月吃饭花了多少.
 * Messages that ask nothing of the book stay as they are.
 */
export function completeQuestion(asked: Asked, before: string[]): string {
  if (!before.length) return asked.message
  let former: string | undefined
  for (const message of before) former = complete({ ...asked, message }, former) ?? former
  return complete(asked, former) ?? asked.message
}

/** Nothing when the message asks nothing of the book, or can't be understood by what was asked before. */
function complete(asked: Asked, former = ''): string | undefined {
  const { message, today } = asked
  const text = plainText(message)
  if (amountsSaid(message, today).length && !asks(text)) return undefined

  const wish = readWish(text)
  const goesOn = BEGINS.test(text) || ENDS.exec(text)![0].startsWith('呢')
  const details = readDetails(text)
  // 最贵的一次呢 is no other thing.
  if (goesOn && wish !== 'COMPARE' && !asks(text) && !details.length)
    return former ? changePart(former, message, today) : undefined
  if (!wish || tells(text)) return undefined

  const [period, rest] = splitPeriod(message, today)
  if (wish === 'ITEM') return subjectOf(asked, rest) ? message : undefined
  if (!OF_THE_BOOK.includes(wish)) return undefined
  const isWhole = period || /每个?[月周年]/.test(text)
  if (!former || (isWhole && !goesOn) || subjectOf(asked, rest)) return message
  const [formerPeriod, formerRest] = splitPeriod(former, today)
  const isOfAll =
    OF_ALL.test(text) || details.includes('CATEGORIES') || readWish(plainText(former)) === 'CHECK_UP'
  return (period ? '' : formerPeriod) + (isOfAll ? '' : subjectOf(asked, formerRest)) + message
}

/** The former question, about another time or another thing. */
function changePart(former: string, message: string, today: string): string | undefined {
  const [formerPeriod, formerRest] = splitPeriod(former, today)
  const [period, rest] = splitPeriod(message, today)
  const thing = rest.replace(BEGINS, '').replace(ENDS, '').trim()
  if (!thing) return period ? period + formerRest : undefined
  const isNamed = message.includes('呢') && !STRAY.test(thing)
  return isNamed ? `${period || formerPeriod}${thing}多少` : undefined
}

/** The first time that a text names, and the text without any. */
function splitPeriod(text: string, today: string): [period: string, rest: string] {
  const periods = findPeriods(plainText(text), today)
  const period = periods[0] ? text.slice(periods[0].start, periods[0].end) : ''
  return [period, blankOut(text, periods)]
}

/** What a question is about, so that it is found again. */
function subjectOf(asked: Asked, question: string): string {
  const [subject] = findSubjects(question, readNames(asked), true)
  if (!subject) return ''
  return subject.selections[0]!.tag ? `${subject.name} ` : `「${subject.name}」`
}
