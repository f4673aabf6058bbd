import { mkdtempSync, rmSync, statSync, truncateSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openDatabase } from './database'
import { MIGRATIONS } from './migrations'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'database-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test.each([...MIGRATIONS.keys()])(
  'a file of version %i is brought up to date with all it holds',
  (version) => {
    const file = new Sqlite(join(folder, 'ledger.db'))
    for (const migration of MIGRATIONS.slice(0, version)) file.exec(migration)
    if (version) file.exec(`INSERT INTO books (id, name, currency, created_at) VALUES ('b', '家', 'CNY', '')`)
    file.pragma(`user_version = ${version}`)
    file.close()

    const database = openDatabase(folder)
    expect(database.all('SELECT name FROM books')).toEqual(version ? [{ name: '家' }] : [])
    expect(database.all('SELECT * FROM scheduled_plans')).toEqual([])
    database.close()
  },
)

test('a file of a later version is left alone', () => {
  const file = new Sqlite(join(folder, 'ledger.db'))
  file.pragma(`user_version = ${MIGRATIONS.length + 1}`)
  file.close()
  expect(() => openDatabase(folder)).toThrow('数据由更新的版本写成，请先升级程序再打开')
})

test.each([
  [0, '是空的'],
  [10, '不完整或已损坏'],
  [5_000, '不完整或已损坏'],
  [100_000, '不完整或已损坏'],
])('a file of which %i bytes are left is refused', (bytes, sentence) => {
  openDatabase(folder).close()
  truncateSync(join(folder, 'ledger.db'), bytes)
  expect(() => openDatabase(folder)).toThrow(sentence)
  expect(statSync(join(folder, 'ledger.db')).size).toBe(bytes)
})

function fail(): never {
  throw new Error('no')
}

test('a transaction within another fails alone, and an error undoes all of it', () => {
  const database = openDatabase(folder)
  const add = (id: string) =>
    database.run(`INSERT INTO books (id, name, currency, created_at) VALUES (?, '', '', '')`, id)
  database.transaction(() => {
    add('kept')
    expect(() => database.transaction(() => [add('undone'), fail()])).toThrow('no')
  })
  expect(() => database.transaction(() => [add('lost'), fail()])).toThrow('no')
  expect(database.all('SELECT id FROM books')).toEqual([{ id: 'kept' }])
  database.close()
})
