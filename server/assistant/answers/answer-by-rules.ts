import { formatLocalDate } from '@/ledger/calendar'
import type { Membership } from '../../books/books'
import { openJournal } from '../../books/journal'
import type { Database } from '../../database/database'
import { draftRecords } from '../figures/draft-records'
import type { Asked } from '../figures/asked'
import { findAmounts } from '../reading/amounts'
import { findDays } from '../reading/days'
import { findCategory } from '../reading/find-category'
import { blankOut, plainText } from '../reading/plain-text'
import { readPurpose } from '../reading/purpose'
import { findTimes } from '../reading/times'
import type { Answer } from './answer'
import { answerQuestion } from './answer-question'
import { asks, readWish, tells } from './read-question'
import { findElsewhere, greet, notUnderstood, recordTemplate } from './texts'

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
  if (namesMoney(text, today) && !asks(text)) return draftRecords(asked)
  if (wish === 'HELP') return { content: greet(book.currency) }
  const elsewhere = findElsewhere(text)
  if (elsewhere) return { content: elsewhere }
  return wish && !tells(text) ? answerQuestion(asked, wish) : answerStatement(asked, text)
}

/** Someone tells of a record and forgets the amount, or of something else. */
function answerStatement(asked: Asked, text: string): Answer {
  const categories = openJournal(asked.database, asked.book).listLive('category')
  const isOfMoney =
    readPurpose(text, false) ??
    findCategory(text, 'EXPENSE', categories) ??
    findCategory(text, 'INCOME', categories)
  return isOfMoney ? draftRecords(asked) : { content: notUnderstood(asked.book.currency) }
}

function namesMoney(text: string, today: string): boolean {
  return findAmounts(blankOut(text, [...findDays(text, today), ...findTimes(text)])).length > 0
}
