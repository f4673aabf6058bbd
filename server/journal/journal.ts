import type { BudgetRow } from '@/ledger/checkpoint'
import { isTransferLeg } from '@/ledger/transfer-legs'
import type { AccountRow, CategoryRow, TransactionRow } from '@/ledger/types'
import type { AdjustmentLog } from '@/protocol/adjustment-logs'
import type { Database } from '../database/database'
import type { Membership } from '../requests/membership'
import { latestSeq, takeSeq } from './sequence'

/** What a book consists of. */
interface Entities {
  /** The recycle bin doesn't hold what was cleared with its whole book. */
  transaction: TransactionRow & { is_cleared?: 1 }
  category: CategoryRow
  account: AccountRow
  account_adjust: AdjustmentLog
  budget: BudgetRow
  /** Says only that something about a member has changed: the list of books tells what. */
  member: { id: string; book_id: string }
}

export type EntityType = keyof Entities
export type ChangeAction = 'CREATE' | 'UPDATE' | 'DELETE'

/** The last change of an entity: what it is now, or what it was when it was deleted. */
export interface Entry<Row> {
  seq: number
  action: ChangeAction
  row: Row
  /** Whoever made it first. It stays theirs, whoever changes it later. */
  creator_id: string
}

interface Stored {
  seq: number
  action: ChangeAction
  payload: string
  creator_id: string
}

export type Journal = ReturnType<typeof openJournal>

/** A book, and who works in it. */
export type BookOf = Pick<Membership, 'id' | 'user_id'>

/**
 * The only road by which a book changes. Each change gets the next number of the book's one rising sequence and stays for
 * good, with its time and the member who made it, unless its record is erased. `mutationId` names the request of a device
 * that leads to the changes.
 */
export function openJournal(
  database: Database,
  { id: bookId, user_id: userId }: BookOf,
  mutationId: string | null = null,
) {
  function find<Type extends EntityType>(type: Type, id: string): Entry<Entities[Type]> | undefined {
    const stored = database.get<Stored>(
      `SELECT seq, action, payload, creator_id FROM changes
       WHERE book_id = ? AND entity_type = ? AND entity_id = ? ORDER BY seq DESC LIMIT 1`,
      bookId,
      type,
      id,
    )
    if (!stored) return
    const { payload, ...entry } = stored
    return { ...entry, row: JSON.parse(payload) }
  }

  /** An entity that has not been deleted. */
  function findLive<Type extends EntityType>(type: Type, id: string): Entities[Type] | undefined {
    const entry = find(type, id)
    return entry?.action === 'DELETE' ? undefined : entry?.row
  }

  /** The last change of an entity without what it holds, since records may be long. */
  const lastChange = (type: EntityType, id: string) =>
    database.get<{ action: ChangeAction; client_mutation_id: string | null }>(
      `SELECT action, client_mutation_id FROM changes
       WHERE book_id = ? AND entity_type = ? AND entity_id = ? ORDER BY seq DESC LIMIT 1`,
      bookId,
      type,
      id,
    )

  function isLive(type: EntityType, id: string): boolean {
    const last = lastChange(type, id)
    return last !== undefined && last.action !== 'DELETE'
  }

  /** All that have not been deleted, in the order in which they were last changed. */
  function listLive<Type extends EntityType>(type: Type): Entities[Type][] {
    return readRows('SELECT seq, payload FROM live WHERE book_id = ? AND entity_type = ?', type)
  }

  /** The live records that change together: both legs of a transfer, or a record by itself. */
  function legsOf(row: TransactionRow): TransactionRow[] {
    if (!isTransferLeg(row)) return [row]
    const query = `SELECT seq, payload FROM live WHERE book_id = ? AND entity_type = 'transaction' AND batch_id = ? AND type = 'TRANSFER'`
    return readRows(query, row.batch_id!)
  }

  /** The live records of the days from `first` to `last`. */
  function listDays(first: string, last: string): TransactionRow[] {
    const query = `SELECT seq, payload FROM live
       WHERE book_id = ? AND entity_type = 'transaction' AND trans_date BETWEEN ? AND ?`
    return readRows(query, first, last)
  }

  /** The live record that came from that line of an imported file. */
  function findImported(line: string): TransactionRow | undefined {
    const query = `SELECT seq, payload FROM live WHERE book_id = ? AND entity_type = 'transaction' AND import_line = ?`
    return readRows(query, line)[0]
  }

  /** Whether no record, deleted ones included, ever belonged to that batch. */
  function isNewBatch(batchId: string): boolean {
    const query = `SELECT 1 FROM changes WHERE book_id = ? AND entity_type = 'transaction' AND batch_id = ? LIMIT 1`
    return !database.get(query, bookId, batchId)
  }

  /** Whether money is booked on the account. */
  function hasRecords(accountId: string): boolean {
    const query = `SELECT 1 FROM live WHERE book_id = ? AND account_id = ? AND entity_type = 'transaction' LIMIT 1`
    return Boolean(database.get(query, bookId, accountId))
  }

  /** Sorted here: asked to sort, the database would walk through all that ever happened in the book. */
  function readRows(query: string, ...values: string[]) {
    return [...database.all<Stored>(query, bookId, ...values)]
      .sort((a, b) => a.seq - b.seq)
      .map(({ payload }) => JSON.parse(payload))
  }

  /** Whoever works in the book is the author of what is new, unless another `author` is named. */
  function write<Type extends EntityType>(
    type: Type,
    action: ChangeAction,
    row: Entities[Type],
    author?: string,
  ) {
    database.transaction(() => {
      const seq = takeSeq(database, bookId)
      const former = find(type, row.id)
      if (former) {
        const replace = 'UPDATE changes SET replaced_by = ? WHERE book_id = ? AND seq = ?'
        database.run(replace, seq, bookId, former.seq)
      }
      database.run(
        `INSERT INTO changes (book_id, seq, entity_type, entity_id, action, payload, client_mutation_id,
           made_by, creator_id, changed_at)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        bookId,
        seq,
        type,
        row.id,
        action,
        JSON.stringify(row),
        mutationId,
        userId,
        author ?? former?.creator_id ?? userId,
        Date.now(),
      )
    })
  }

  /**
   * Deletes a record for good. Nothing of it is left but what keeps it away: devices that were away still learn of the
   * deletion, and neither its id nor its batch is ever free again.
   */
  function erase({ id, book_id, version, batch_id }: TransactionRow) {
    const left = { id, book_id, version: version! + 1, batch_id, is_deleted: 1, is_cleared: 1 }
    database.transaction(() => {
      const forget = `DELETE FROM changes WHERE book_id = ? AND entity_type = 'transaction' AND entity_id = ?`
      database.run(forget, bookId, id)
      write('transaction', 'DELETE', left as Entities['transaction'])
    })
  }

  /** Tells the devices the last change of an entity once more, for those that no longer know it. */
  function repeat(type: EntityType, id: string) {
    database.transaction(() =>
      database.run(
        `INSERT OR REPLACE INTO repeats (book_id, change_seq, client_mutation_id, seq)
         SELECT book_id, seq, ?, ? FROM changes
         WHERE book_id = ? AND entity_type = ? AND entity_id = ? ORDER BY seq DESC LIMIT 1`,
        mutationId ?? '',
        takeSeq(database, bookId),
        bookId,
        type,
        id,
      ),
    )
  }

  return {
    find,
    findLive,
    isLive,
    lastChange,
    listLive,
    legsOf,
    listDays,
    findImported,
    isNewBatch,
    hasRecords,
    write,
    erase,
    repeat,
    latestSeq: () => latestSeq(database, bookId),
  }
}
