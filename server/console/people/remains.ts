import type { Database } from '../../database/database'
import { changeInPortions } from '../../requests/in-turns'
import { forgetAnswers } from '../../requests/once'
import type { App } from '../../requests/serve'
import { DELETED } from '../../people/users'

/** Deleted at once. There may be pictures among them. */
const ROWS = 10

/**
 * What stays of the deleted in the books of others: their membership, and the keys by which their drafts are checked. Their
 * own books are found by it, until they are gone.
 */
const STAYS: Record<string, string> = {
  members: 'true',
  encrypted_devices: 'id IN (SELECT device_id FROM encrypted_participants)',
}

/** A device that comes back only now learns that its owner has left the book, and puts away what it had not sent. */
const KEEP_MEMBERS = `
  INSERT OR IGNORE INTO former_members
  SELECT book_id, user_id FROM members WHERE book_id = ? AND role <> 'owner'`

/**
 * Gives a function that deletes what the deleted have left, however much that is: their own books first. Nobody sees any of
 * it by then. What a stop of the server has cut off goes on with the next start.
 */
export function clearRemains(app: App, database: Database) {
  let isOpen = true
  app.addHook('onClose', async () => void (isOpen = false))
  app.addHook('onReady', async () => clear())

  function clear() {
    // Whoever calls it may be in the transaction that deletes somebody, and that may still fail.
    Promise.resolve()
      .then(() =>
        changeInPortions(database, remainsOf(database), ([deletion, id]) => database.run(deletion, id)),
      )
      .then(() => isOpen && database.eraseDeleted())
      .catch((error) => isOpen && console.error('Something of a deleted account was left:', error))
  }
  return clear
}

type Deletion = [query: string, id: string]

function* remainsOf(database: Database): Iterable<Deletion> {
  const books = database.all<{ id: string }>(
    `SELECT book_id AS id FROM members JOIN users ON users.id = user_id
     WHERE members.role = 'owner' AND status = ${DELETED}`,
  )
  for (const { id } of books) {
    yield* rowsNaming(database, 'books', id)
    forgetAnswers(database, id)
    yield [KEEP_MEMBERS, id]
    yield ['DELETE FROM books WHERE id = ?', id]
  }
  const people = database.all<{ id: string }>(`SELECT id FROM users WHERE status = ${DELETED}`)
  for (const { id } of people) yield* rowsNaming(database, 'users', id)
}

/** All that goes with a person or a book, as the schema says. */
function* rowsNaming(database: Database, named: 'users' | 'books', id: string): Iterable<Deletion> {
  for (const { table, column } of referencesTo(database, named, 'CASCADE')) {
    const rows = `FROM ${table} WHERE ${column} = ? AND NOT (${STAYS[table] ?? 'false'}) LIMIT`
    while (database.get(`SELECT 1 ${rows} 1`, id)) yield [`DELETE ${rows} ${ROWS}`, id]
  }
}

interface Reference {
  table: string
  column: string
}

/** Where rows name a person or a book, and what becomes of them when that is deleted. */
export const referencesTo = (
  database: Database,
  named: 'users' | 'books',
  onDelete: 'CASCADE' | 'SET NULL',
): Reference[] =>
  database.all(
    `SELECT tables.name AS "table", keys."from" AS "column"
     FROM sqlite_schema AS tables JOIN pragma_foreign_key_list(tables.name) AS keys
     WHERE tables.type = 'table' AND keys."table" = ? AND on_delete = ?`,
    named,
    onDelete,
  )
