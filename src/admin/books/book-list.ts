import { joinNumber } from '@/base/join-number'
import { maskPhones } from '@/base/mask-phones'
import type { AdminBookSummary } from '@/protocol/console/books'

/** The rules of the long list that the book switcher shows. */

export const BOOK_SWITCHER_ROW_HEIGHT = 66
const ROWS_DRAWN = 16
const ROWS_BEFORE = 3

export const BOOK_FILTERS = {
  all: { name: '全部', holds: () => true },
  active: { name: '有流水', holds: ({ tx_count }: AdminBookSummary) => tx_count > 0 },
  collab: { name: '多人协同', holds: ({ is_collab }: AdminBookSummary) => is_collab },
  empty: { name: '空账本', holds: ({ tx_count }: AdminBookSummary) => tx_count === 0 },
}

export type BookFilter = keyof typeof BOOK_FILTERS

export function findBooks(books: AdminBookSummary[], filter: BookFilter, typed: string): AdminBookSummary[] {
  const wanted = typed.trim().toLowerCase()
  const phone = joinNumber(wanted)
  return books.filter((book) => {
    const texts = [book.name, book.owner_username, book.owner_nickname ?? '']
    const isCalled = texts.some((text) => text.toLowerCase().includes(wanted))
    // While locked, a whole number finds all that look like it.
    const isPhone = [phone, maskPhones(phone)].some((number) => book.owner_username.includes(number))
    return BOOK_FILTERS[filter].holds(book) && (isCalled || isPhone)
  })
}

/** The few rows to draw when the list, which begins `above` px lower, is scrolled so far. */
export function windowOf<Row>(rows: Row[], scrolled: number, above: number) {
  const first = Math.max(0, Math.floor((scrolled - above) / BOOK_SWITCHER_ROW_HEIGHT) - ROWS_BEFORE)
  const drawn = rows.slice(first, first + ROWS_DRAWN)
  return {
    drawn,
    before: first * BOOK_SWITCHER_ROW_HEIGHT,
    after: Math.max(0, rows.length - first - drawn.length) * BOOK_SWITCHER_ROW_HEIGHT,
  }
}
