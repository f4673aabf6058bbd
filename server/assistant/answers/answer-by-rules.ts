/*
 * Decides by fixed rules what a message wants and hands it on: to a draft of records, to an answer
 * from the book, or to a ready-made text. A message that completes an earlier one is joined with
 * it first, and the tests then run in order, the first match deciding. Later tests rely on the
 * earlier ones having failed.
 */
import { findCategory } from '@/ledger/matching/find-category'
import type { CategoryRow } from '@/ledger/types'
import { draftRecords } from '../reading/draft-records'
import type { Asked } from '../figures/asked'
import { amountsSaid } from '../reading/amounts-said'
import { asks } from '../reading/asks'
import { blankOut } from '../reading/places'
import { plainText } from '../reading/plain-text'
import { readPurpose } from '../reading/purpose'
import { asksHowMuch, asksWhatFor, WHERE_ELSE } from '../reading/questions'
import type { Answer } from '../figures/answer'
import { answerQuestion } from './answer-question'
import { asksOfPerson } from './by-person'
import { completeQuestion } from './complete-question'
import { addAmount, addPurpose, isOnlyAmount } from './complete-record'
import { findCorrected, findElsewhere, isArithmetic, NOT_BY_PERSON } from './elsewhere'
import { findPeriods } from './periods'
import { isQuestion, readWish, tells } from './read-question'
import { readNames } from './subject'
import { greet, notUnderstood, recordTemplate } from './texts'

/**
 * Answers from the book alone, without any model. What the rules don't understand they say. `before` holds what the person
 * said lately, the last at the end.
 */
export async function answerByRules(told: Asked, before: string[] = []): Promise<Answer> {
  // Comes first because a bare amount or purpose means little alone. The joined message is drafted
  // at once and skips the tests below.
  const record = await completeRecord(told, before)
  if (record) return draftRecords({ ...told, message: record })
  const asked = { ...told, message: completeQuestion(told, before) }
  const { book, message, today } = asked
  const text = plainText(message)
  const wish = readWish(text)
  if (wish === 'TEMPLATE') return { content: recordTemplate(book.currency) }
  if (isPeriod(text, today)) return answerQuestion(asked, 'CHECK_UP')
  if (isArithmetic(text)) return { content: notUnderstood(book.currency) }
  const corrected = findCorrected(text)
  if (corrected) return { content: corrected }
  // An amount without a question is a record. This stands before the tests for persons and other
  // places, so such a message is drafted even if it would match them.
  if (amountsSaid(message, today).length && !asks(text)) return draftRecords(asked)
  if (asksOfPerson(asked)) return { content: NOT_BY_PERSON }
  if (wish === 'HELP') return { content: greet(book.currency) }
  // A purpose leads elsewhere only when nothing is asked about it. Where no purpose is found, the
  // lookup gives undefined and the tests go on.
  const elsewhere =
    findElsewhere(text) ?? (isQuestion(text) ? undefined : WHERE_ELSE[readPurpose(text, true)!])
  if (elsewhere) return { content: elsewhere }
  if (wish && !tells(text)) return answerQuestion(asked, wish)
  if (!speaksOfMoney(asked, text)) return { content: notUnderstood(book.currency) }
  // Someone asks whether the rent was paid, or tells that it was and forgets the amount.
  return isQuestion(text) || isName(asked, text) ? answerQuestion(asked, 'SUM') : draftRecords(asked)
}

/** A record whose amount or purpose was asked for, now that it is said. */
async function completeRecord(told: Asked, before: string[]): Promise<string | undefined> {
  const former = before.at(-1)
  const text = plainText(told.message)
  const saysHowMuch = isOnlyAmount(told)
  // A purpose is accepted only if 转 occurred in an earlier message and this one has no amount,
  // asks nothing and belongs nowhere else.
  const saysWhatFor =
    before.some((message) => message.includes('转')) &&
    !amountsSaid(text, told.today).length &&
    !isQuestion(text) &&
    !findElsewhere(text)
  if (!former || !(saysHowMuch || saysWhatFor)) return undefined
  // Answers the former message again to see what was asked back then. Each step drops the last
  // message from `before`, so the recursion ends when none is left. Only the text is used.
  const { content } = await answerByRules({ ...told, message: former }, before.slice(0, -1))
  // A bare amount is never tried as a purpose: if no amount was asked for, nothing is completed.
  if (saysHowMuch) return asksHowMuch(content) ? addAmount(former, told) : undefined
  return asksWhatFor(content) ? addPurpose(former, told) : undefined
}

/** A month, and nothing else. */
function isPeriod(text: string, today: string): boolean {
  const periods = findPeriods(text, today)
  // With the periods blanked out and 从, 那 and 呢 removed, no letter or digit may remain. 这个月呢
  // passes, while 这个月餐饮 keeps 餐饮 and fails.
  return periods.length > 0 && !/[\p{L}\d]/u.test(blankOut(text, periods).replace(/[从那呢]/g, ''))
}

/** 这个月餐饮 says no more than what is looked for. */
function isName(asked: Asked, text: string): boolean {
  // Spaces and 的 are cut from the front, so 这个月的餐饮 also leaves just 餐饮. The rest must be the whole
  // name of a category, not merely contain it.
  const words = blankOut(text, findPeriods(text, asked.today)).replace(/^[\s的]+|\s+$/g, '')
  return readNames(asked).categories.some(({ name }) => name.toLowerCase() === words)
}

/**
 * A known purpose is enough, and so is a category of either type that the text matches. Without
 * any of them the message counts as not understood.
 */
function speaksOfMoney(asked: Asked, text: string): boolean {
  const { categories } = readNames(asked)
  const isKnown = (type: CategoryRow['type']) => Boolean(findCategory(text, type, categories))
  return Boolean(readPurpose(text, false)) || isKnown('EXPENSE') || isKnown('INCOME')
}
