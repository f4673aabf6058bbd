import { monthOf } from './dates'
import { compareEntriesDesc } from './records'
import type { TransactionRow } from './types'

const MOST_NOTED_CHANGES = 2048

interface Month {
  /** Newest first, so that whoever shows the month need not put it in order. */
  rows: TransactionRow[]
  /** Rises with every change; no two states of any month share one. */
  revision: number
}

let monthChanges = 0

/**
 * The live records of a session in memory, by book and by month, with a journal from which a reader learns what changed
 * since it last looked. Keys are opaque here.
 */
export class RecordIndexMap extends Map<string, TransactionRow> {
  readonly books = new Map<string, Set<string>>()
  readonly months = new Map<string, Map<string, Month>>()
  /** Nothing is noted until somebody has asked for a revision. */
  observed = false
  serial = 0
  /** The oldest revision from which the journal is complete. */
  historyFloor = 0
  /** Each changed key once, with the serial of its latest change, oldest first. */
  readonly changes = new Map<string, number>()

  constructor(entries: Iterable<readonly [string, TransactionRow]> = []) {
    super()
    for (const [key, row] of entries) this.set(key, row)
  }

  get revision(): number {
    this.observed = true
    return this.serial
  }

  /** The keys changed since a revision, or null when the reader must read everything again. */
  changesSince(revision: number): string[] | null {
    if (revision < this.historyFloor || revision > this.serial) return null
    return [...this.changes].filter(([, serial]) => serial > revision).map(([key]) => key)
  }

  record(key: string) {
    if (!this.observed) return
    this.changes.delete(key)
    this.changes.set(key, ++this.serial)
    if (this.changes.size <= MOST_NOTED_CHANGES) return
    const [oldest, serial] = this.changes.entries().next().value!
    this.changes.delete(oldest)
    this.historyFloor = serial
  }

  override set(key: string, row: TransactionRow): this {
    const former = this.get(key)
    if (former) this.unlink(key, former)
    super.set(key, row)
    this.record(key)
    this.link(key, row)
    return this
  }

  override delete(key: string): boolean {
    const row = this.get(key)
    if (!row) return false
    this.unlink(key, row)
    this.record(key)
    return super.delete(key)
  }

  override clear() {
    super.clear()
    this.books.clear()
    this.months.clear()
    this.changes.clear()
    this.historyFloor = ++this.serial
  }

  /** The rows of a book, or newest first those of one month (`YYYY-MM`). The map must not change while they are read. */
  forBook(bookId: string, month?: string): Iterable<TransactionRow> {
    const oneMonth = month !== undefined && /^\d{4}-\d{2}$/.test(month)
    return oneMonth ? (this.months.get(bookId)?.get(month)?.rows ?? []) : this.rowsOf(bookId)
  }

  /** Newest first. */
  monthsForBook(bookId: string): string[] {
    return [...(this.months.get(bookId)?.keys() ?? [])].sort().reverse()
  }

  private *rowsOf(bookId: string) {
    for (const key of this.books.get(bookId) ?? []) yield this.get(key)!
  }

  private link(key: string, row: TransactionRow) {
    grow(this.books, row.book_id, newSet).add(key)
    const name = monthOf(row.trans_date ?? '')
    if (!name) return
    const month = grow(grow(this.months, row.book_id, newMap), name, newMonth)
    month.rows.splice(placeOf(row, month.rows), 0, row)
    month.revision = ++monthChanges
  }

  unlink(key: string, row: TransactionRow) {
    const keys = this.books.get(row.book_id)
    keys?.delete(key)
    if (!keys?.size) this.books.delete(row.book_id)

    const name = monthOf(row.trans_date ?? '')
    const months = this.months.get(row.book_id)
    const month = months?.get(name)
    const place = month?.rows.indexOf(row) ?? -1
    if (!months || !month || place < 0) return
    month.rows.splice(place, 1)
    month.revision = ++monthChanges
    if (!month.rows.length) months.delete(name)
    if (!months.size) this.months.delete(row.book_id)
  }
}

const newSet = () => new Set<string>()
const newMap = () => new Map<string, Month>()
const newMonth = (): Month => ({ rows: [], revision: 0 })

function grow<Value>(map: Map<string, Value>, key: string, create: () => Value): Value {
  let value = map.get(key)
  if (value === undefined) map.set(key, (value = create()))
  return value
}

/** Where a row belongs among rows in order. */
function placeOf(row: TransactionRow, rows: TransactionRow[]): number {
  let from = 0
  let to = rows.length
  while (from < to) {
    const middle = (from + to) >> 1
    if (compareEntriesDesc(rows[middle], row) < 0) from = middle + 1
    else to = middle
  }
  return from
}
