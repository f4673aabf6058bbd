import { formatLocalDate } from '@/ledger/calendar'
import type { Membership } from '../../books/books'
import type { Database } from '../../database/database'
import type { Answer } from './answer'

/** Answers from the book alone, without any model. What the rules don't understand they say. */
export async function answerByRules(
  database: Database,
  book: Membership,
  message: string,
  today = formatLocalDate(),
): Promise<Answer> {
  throw new Error(`not yet: ${message} ${book.id} ${today} ${database.openedAt}`)
}
