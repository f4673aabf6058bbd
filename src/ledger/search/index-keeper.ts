import { finishInSlices, nextTurn } from '@/base/slices'
import type { AccountRow, CategoryRow, TransactionRow } from '../types'
import { buildSearchIndex, updateSearchIndex, type EntryNames, type SearchIndex } from './search-index'

/** Where the records come from. */
export interface RowSource<Cursor> {
  /** Names the user, the session and the book: under another name lies another ledger. */
  scope(): string
  /**
   * What became of the records since a cursor; everything without one, or with one that is too old. The search takes
   * `rows` in slices and never changes a row, so a lazy sequence of the rows themselves will do.
   */
  readRowChanges(cursor?: Cursor): RowChanges<Cursor>
}

interface RowChanges<Cursor> {
  cursor: Cursor
  reset: boolean
  rows: Iterable<TransactionRow>
  deleted: string[]
}

/** The present categories and accounts: records are found and shown under their present names. */
export interface EntryLists {
  categories: Pick<CategoryRow, 'id' | 'name'>[]
  accounts: Pick<AccountRow, 'id' | 'name'>[]
}

export interface CurrentIndex<Cursor> {
  index: SearchIndex
  cursor: Cursor
  /** Rises with every change of the index, and never returns. */
  revision: number
}

interface KeptIndex<Cursor> {
  scope: string
  ready: Promise<SearchIndex>
  cursor: Cursor
  revision: number
}

/** Keeps one index and brings it up to date, however many searches ask for it at once. Others have a turn while it is made. */
export function createIndexKeeper<Cursor>(source: RowSource<Cursor>, pause = nextTurn) {
  let kept: KeptIndex<Cursor> | undefined
  let revisions = 0

  /** `assertWanted` throws when nobody waits for the index any more; what is being made is finished all the same. */
  async function currentIndex(lists: EntryLists, assertWanted: () => void): Promise<CurrentIndex<Cursor>> {
    const names = { categories: namesById(lists.categories), accounts: namesById(lists.accounts) }
    const scope = JSON.stringify([source.scope(), [...names.categories], [...names.accounts]])
    for (;;) {
      const known = kept?.scope === scope ? kept : undefined
      const index = known && (await known.ready)
      assertWanted()
      if (known && known !== kept) continue

      const changes = source.readRowChanges(known?.cursor)
      if (!index || changes.reset) {
        kept = startIndex(scope, changes, names)
        continue
      }
      const rows = [...changes.rows]
      if (rows.length || changes.deleted.length) {
        updateSearchIndex(index, rows, changes.deleted, names)
        known.revision = ++revisions
      }
      known.cursor = changes.cursor
      return { index, cursor: known.cursor, revision: known.revision }
    }
  }

  function startIndex(scope: string, { cursor, rows }: RowChanges<Cursor>, names: EntryNames) {
    const ledger = source.scope()
    const turn = async () => {
      await pause()
      if (source.scope() !== ledger) throw searchAborted()
    }
    const ready = finishInSlices(buildSearchIndex(rows, names), turn)
    const started = { scope, ready, cursor, revision: ++revisions }
    ready.catch(() => {
      if (kept === started) kept = undefined
    })
    return started
  }

  function forget() {
    kept = undefined
  }

  return { currentIndex, forget }
}

export const searchAborted = () => new DOMException('搜索范围或账目已改变，请重新搜索', 'AbortError')

const namesById = (rows: { id: string; name: string }[]) => new Map(rows.map(({ id, name }) => [id, name]))
