import type { TransactionRow } from './types'

const MOST_NOTED_CHANGES = 2048

/** The keys of a month's rows. */
class MonthKeys extends Set<string> {
  /** Rises with every change of the month; no two states of any month share one. */
  revision = 0
}

let monthChanges = 0

/**
 * The live records of a session in memory, by book and by month, with a journal from which a reader learns what changed
 * since it last looked. Keys are opaque here.
 */
export class RecordIndexMap extends Map<string, TransactionRow> {
  readonly books = new Map<string, Set<string>>()
  readonly months = new Map<string, Map<string, MonthKeys>>()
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

  /** The rows of a book, or of one of its months (`YYYY-MM`). The map must not change while they are read. */
  *forBook(bookId: string, month?: string): Generator<TransactionRow, void> {
    const oneMonth = month !== undefined && /^\d{4}-\d{2}$/.test(month)
    const keys = oneMonth ? this.months.get(bookId)?.get(month) : this.books.get(bookId)
    for (const key of keys ?? []) yield this.get(key)!
  }

  /** Newest first. */
  monthsForBook(bookId: string): string[] {
    return [...(this.months.get(bookId)?.keys() ?? [])].sort().reverse()
  }

  private link(key: string, row: TransactionRow) {
    grow(this.books, row.book_id, newSet).add(key)
    const month = monthOf(row)
    if (!month) return
    const keys = grow(grow(this.months, row.book_id, newMap), month, newMonth)
    keys.add(key)
    keys.revision = ++monthChanges
  }

  unlink(key: string, row: TransactionRow) {
    drop(this.books, row.book_id, key)
    const months = this.months.get(row.book_id)
    if (!months) return
    const month = monthOf(row)
    drop(months, month, key)
    const left = months.get(month)
    if (left) left.revision = ++monthChanges
    if (!months.size) this.months.delete(row.book_id)
  }
}

const monthOf = (row: TransactionRow) =>
  typeof row.trans_date === 'string' ? row.trans_date.slice(0, 7) : ''

const newSet = () => new Set<string>()
const newMonth = () => new MonthKeys()
const newMap = () => new Map<string, MonthKeys>()

function grow<Value>(map: Map<string, Value>, key: string, create: () => Value): Value {
  let value = map.get(key)
  if (value === undefined) map.set(key, (value = create()))
  return value
}

function drop(sets: Map<string, Set<string>>, name: string, key: string) {
  const keys = sets.get(name)
  keys?.delete(key)
  if (keys?.size === 0) sets.delete(name)
}
