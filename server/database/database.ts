import { randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite, { type Statement } from 'better-sqlite3'
import { MIGRATIONS } from './migrations'

type Value = string | number | bigint | Buffer | null
type Values = Value[] | [Record<string, Value>]

/** The household's data: one SQLite file. Values go into a query in place of its question marks or `@names`. */
export interface Database {
  path: string
  /** In milliseconds. */
  openedAt: number
  get<Row>(query: string, ...values: Values): Row | undefined
  all<Row>(query: string, ...values: Values): Row[]
  /** One row after the other; nothing else can be asked until the last one was taken, or the loop left. */
  each<Row>(query: string, ...values: Values): Iterable<Row>
  run(query: string, ...values: Values): void
  /** Runs `work` in one transaction: all of it lands, or nothing. Within another one, `work` can fail alone. */
  transaction<T>(work: () => T): T
  /** Leaves nothing on the disk of what was deleted, also not in the file of the latest changes. */
  eraseDeleted(): void
  /** Opens what lies sealed in the database. It has a file of its own, and is made when first asked for. */
  sealingKey(): Buffer
  close(): void
}

export function openDatabase(folder: string): Database {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const path = join(folder, 'ledger.db')
  // It would pass for a new household, which knows none of its people.
  if (statSync(path, { throwIfNoEntry: false })?.size === 0) {
    throw new Error(`${path} 是空的。请用备份恢复；如果还没有记过账，删掉它再启动。`)
  }
  const file = new Sqlite(path)
  try {
    file.pragma('journal_mode = WAL')
    // A reply promises that the change is on the disk, also when the power fails right after it.
    file.pragma('synchronous = FULL')
    file.pragma('foreign_keys = ON')
    // What people delete is overwritten, not only given free.
    file.pragma('secure_delete = ON')
    migrate(file)
  } catch (error) {
    file.close()
    const { code } = error as { code?: string }
    const isSpoilt = code?.startsWith('SQLITE_CORRUPT') || code === 'SQLITE_NOTADB'
    throw isSpoilt ? new Error(`${path} 不完整或已损坏，请用备份恢复。`) : error
  }

  const prepared = new Map<string, Statement>()
  function statement(query: string): Statement {
    const known = prepared.get(query)
    if (known) return known
    const fresh = file.prepare(query)
    prepared.set(query, fresh)
    return fresh
  }

  // Whatever ends the program: an open file leaves a second one behind, which would spoil a backup copied over it.
  const close = () => {
    process.off('exit', close)
    file.close()
  }
  process.on('exit', close)

  return {
    path,
    openedAt: Date.now(),
    get: <Row>(query: string, ...values: Values) => statement(query).get(...values) as Row | undefined,
    all: <Row>(query: string, ...values: Values) => statement(query).all(...values) as Row[],
    each: <Row>(query: string, ...values: Values) => statement(query).iterate(...values) as Iterable<Row>,
    run: (query, ...values) => void statement(query).run(...values),
    transaction: (work) => file.transaction(work).immediate(),
    eraseDeleted() {
      if (!file.inTransaction) file.pragma('wal_checkpoint(TRUNCATE)')
    },
    sealingKey() {
      const key = join(folder, 'sealing.key')
      // On a full disk an empty file is all that comes of it, and would pass for a key.
      if (!statSync(key, { throwIfNoEntry: false })?.size) {
        writeFileSync(`${key}.new`, randomBytes(32), { mode: 0o600, flush: true })
        renameSync(`${key}.new`, key)
      }
      return readFileSync(key)
    },
    close,
  }
}

/** `user_version` counts the migrations that a file has been through. */
function migrate(file: Sqlite.Database) {
  const version = file.pragma('user_version', { simple: true }) as number
  if (version > MIGRATIONS.length) throw new Error('数据由更新的版本写成，请先升级程序再打开')
  if (version === MIGRATIONS.length) return
  file.transaction(() => {
    for (const migration of MIGRATIONS.slice(version)) file.exec(migration)
    file.pragma(`user_version = ${MIGRATIONS.length}`)
  })()
}
