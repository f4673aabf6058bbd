import type { CockpitQuestion } from '@/protocol/console/cockpit'
import { listBooks, type KnownBook } from '../../books/books'
import type { Database } from '../../database/database'
import { Refusal } from '../../requests/refusal'

/** What a report is about. */
export interface Scope {
  /** All books, or the one that was asked for. */
  all: KnownBook[]
  /** Those among them whose amounts are added up: the ones in this currency. */
  books: KnownBook[]
  currency: string
  /** What else it could be, the commonest first. */
  currencies: string[]
}

/** The currency is the one that was asked for, if there is a book in it; else that of most books. */
export function readScope(
  database: Database,
  { book_id, currency: asked }: Pick<CockpitQuestion, 'book_id' | 'currency'>,
): Scope {
  const all = chosenBooks(database, book_id)
  const inCurrency = (code: string) => all.filter(({ currency }) => currency === code)
  const currencies = [...new Set(all.map(({ currency }) => currency))].sort(
    (a, b) => inCurrency(b).length - inCurrency(a).length,
  )
  const currency = currencies.find((code) => code === asked) ?? currencies[0]!
  return { all, books: inCurrency(currency), currency, currencies }
}

/** The book that an operator has chosen, or all of them. */
export function chosenBooks(database: Database, bookId?: string): KnownBook[] {
  const books = listBooks(database).filter(({ id }) => !bookId || id === bookId)
  if (!books.length) throw new Refusal(404, '没有找到这个账本')
  return books
}
