import { formatLocalDate } from '@/ledger/calendar'
import type { CategoryRow } from '@/ledger/types'
import type { Membership } from '../../books/books'
import { openJournal } from '../../books/journal'
import type { Database } from '../../database/database'
import { draftRecords } from '../figures/draft-records'
import type { Asked } from '../figures/asked'
import { amountsSaid } from '../reading/amounts-said'
import { findCategory } from '../reading/find-category'
import { blankOut, plainText } from '../reading/plain-text'
import { readPurpose } from '../reading/purpose'
import { WHERE_ELSE } from '../reading/questions'
import type { Answer } from './answer'
import { answerQuestion } from './answer-question'
import { findPeriods } from './periods'
import { asks, isQuestion, readWish, tells } from './read-question'
import {
  corrects,
  findElsewhere,
  greet,
  isArithmetic,
  notUnderstood,
  recordTemplate,
  SAY_AGAIN,
} from './texts'

/** Answers from the book alone, without any model. What the rules don't understand they say. */
export async function answerByRules(
  database: Database,
  book: Membership,
  message: string,
  today = formatLocalDate(),
): Promise<Answer> {
  const asked = { database, book, message, today }
  const text = plainText(message)
  const wish = readWish(text)
  if (wish === 'TEMPLATE') return { content: recordTemplate(book.currency) }
  if (isArithmetic(text)) return { content: notUnderstood(book.currency) }
  if (corrects(text)) return { content: SAY_AGAIN }
  if (amountsSaid(message, today).length && !asks(text)) return draftRecords(asked)
  if (wish === 'HELP') return { content: greet(book.currency) }
  const elsewhere =
    findElsewhere(text) ?? (isQuestion(text) ? undefined : WHERE_ELSE[readPurpose(text, true)!])
  if (elsewhere) return { content: elsewhere }
  if (isPeriod(text, today)) return answerQuestion(asked, 'CHECK_UP')
  if (wish && !tells(text)) return answerQuestion(asked, wish)
  if (!speaksOfMoney(asked, text)) return { content: notUnderstood(book.currency) }
  // Someone asks whether the rent was paid, or tells that it was and forgets the amount.
  return isQuestion(text) ? answerQuestion(asked, 'SUM') : draftRecords(asked)
}

/** A month, and nothing else. */
const isPeriod = (text: string, today: string) =>
  /\S/.test(text) && !/[\p{L}\d]/u.test(blankOut(text, findPeriods(text, today)))

function speaksOfMoney({ database, book }: Asked, text: string): boolean {
  const categories = openJournal(database, book).listLive('category')
  const isKnown = (type: CategoryRow['type']) => Boolean(findCategory(text, type, categories))
  return Boolean(readPurpose(text, false)) || isKnown('EXPENSE') || isKnown('INCOME')
}
