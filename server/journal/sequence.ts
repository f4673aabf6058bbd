import type { Database } from '../database/database'

// Every change of a book has a number, and a device asks for what came after the last number that it has seen. When the
// household's data came back from an older backup, devices have seen numbers that are no longer in it, and what happens from
// then on must be news to them all the same. So the numbers are never behind the time, in milliseconds, at which the server
// was started: they rise more slowly than that, and a later start is beyond all of them.

/** Gives the next change of a book its number. */
export function takeSeq(database: Database, bookId: string): number {
  const next = 'UPDATE books SET seq = max(seq + 1, ?) WHERE id = ? RETURNING seq'
  return database.get<{ seq: number }>(next, database.openedAt, bookId)!.seq
}

/** The number of the last change. */
export const latestSeq = (database: Database, bookId: string): number =>
  database.get<{ seq: number }>('SELECT seq FROM books WHERE id = ?', bookId)!.seq

/** The book's last number. A device that has seen a later one learns that the book has gone on since. */
export function seqFor(database: Database, book: { id: string; seq: number }, seenSeq: number): number {
  if (seenSeq <= book.seq) return book.seq
  const goOn = 'UPDATE books SET seq = max(seq, ?) WHERE id = ? RETURNING seq'
  return database.get<{ seq: number }>(goOn, database.openedAt, book.id)!.seq
}
