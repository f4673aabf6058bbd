import { mkdtempSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { builtinSkins } from '@/ledger/skins/catalogue'
import { openDatabase } from './database'
import { MIGRATIONS } from './migrations'
import { seal, unseal } from './sealed'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'database-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

/** A file as an earlier version left it. */
function openFormer(version: number) {
  const file = new Sqlite(join(folder, 'ledger.db'))
  // Nothing has to outlast the power here, and to wait for the disk takes long.
  file.pragma('synchronous = OFF')
  for (const migration of MIGRATIONS.slice(0, version)) file.exec(migration)
  file.pragma(`user_version = ${version}`)
  return file
}

test.each([...MIGRATIONS.keys()])(
  'a file of version %i is brought up to date with all it holds',
  (version) => {
    const file = openFormer(version)
    if (version) file.exec(`INSERT INTO books (id, name, currency, created_at) VALUES ('b', '家', 'CNY', '')`)
    file.close()

    const database = openDatabase(folder)
    expect(database.all('SELECT name FROM books')).toEqual(version ? [{ name: '家' }] : [])
    expect(database.all('SELECT * FROM scheduled_plans')).toEqual([])
    database.close()
  },
)

test('a skin that was chosen for a book becomes the choice of the person', () => {
  const moving = MIGRATIONS.findIndex((migration) => migration.includes('CREATE TABLE user_preferences'))
  const file = openFormer(moving)
  file.exec(`
    INSERT INTO users (id, phone, password, invite_code, created_at)
      VALUES ('mum', '1', '', '1', ''), ('dad', '2', '', '2', ''), ('kid', '3', '', '3', '');
    INSERT INTO books (id, name, currency, created_at) VALUES ('first', '', '', ''), ('a trip', '', '', '');
    INSERT INTO members VALUES ('first', 'mum', 'owner', 1, ''), ('a trip', 'mum', 'owner', 0, '');
    INSERT INTO preferences VALUES
      ('mum', 'a trip', 'skin_theme', '"space"'), ('mum', 'first', 'skin_theme', '"cherry"'),
      ('mum', 'first', 'hide_amount', 'true'),
      ('dad', 'a trip', 'skin_theme', '"matcha"'), ('dad', 'first', 'skin_theme', '"default"'),
      ('kid', 'first', 'skin_theme', '"purple"');
  `)
  file.close()

  const database = openDatabase(folder)
  expect(database.all('SELECT user_id, value FROM user_preferences')).toEqual([
    { user_id: 'dad', value: '"matcha"' },
    { user_id: 'mum', value: '"cherry"' },
  ])
  expect(database.all('SELECT name FROM preferences')).toEqual([{ name: 'hide_amount' }])
  database.close()
})

test('whoever is registered gets the skins of the companions, and keeps the one that they wear', () => {
  const giving = MIGRATIONS.findIndex((migration) => migration.includes('CREATE TABLE owned_skins'))
  const file = openFormer(giving)
  file.exec(`
    INSERT INTO users (id, phone, password, invite_code, created_at)
      VALUES ('mum', '1', '', '1', ''), ('dad', '2', '', '2', '');
    INSERT INTO user_preferences VALUES
      ('mum', 'skin_theme', '"deep_ocean"'), ('dad', 'skin_theme', '"cherry"'), ('dad', 'badge', '"deep_ocean"');
  `)
  file.close()

  const database = openDatabase(folder)
  const skinsOf = (user: string) =>
    database
      .all<{ skin: string }>('SELECT skin FROM owned_skins WHERE user_id = ? ORDER BY id', user)
      .map(({ skin }) => skin)
  const companions = builtinSkins.filter((skin) => skin.isExclusive).map(({ id }) => id)
  expect(skinsOf('mum')).toEqual([...companions, 'deep_ocean'])
  expect(skinsOf('dad')).toEqual(companions)
  database.close()
})

test('of records that were cleared before, nothing is left but what keeps them away', () => {
  const erasing = MIGRATIONS.findIndex((migration) => migration.includes('CREATE TABLE repeats'))
  const file = openFormer(erasing)
  file.exec(`
    INSERT INTO books (id, name, currency, created_at) VALUES ('home', '', '', '');
    INSERT INTO changes (book_id, seq, entity_type, entity_id, action, payload, replaced_by, made_by, creator_id) VALUES
      ('home', 1, 'transaction', 'ring', 'CREATE', '{"notes":"ring"}', 3, 'dad', 'dad'),
      ('home', 2, 'transaction', 'lunch', 'CREATE', '{"notes":"lunch"}', 4, 'dad', 'dad'),
      ('home', 3, 'transaction', 'ring', 'DELETE',
        '{"notes":"ring","version":2,"is_deleted":1,"is_cleared":1}', NULL, 'mum', 'dad'),
      ('home', 4, 'transaction', 'lunch', 'DELETE', '{"notes":"lunch","is_deleted":1}', NULL, 'mum', 'dad');
  `)
  file.close()

  const database = openDatabase(folder)
  const left = { id: 'ring', book_id: 'home', version: 2, batch_id: null, is_deleted: 1, is_cleared: 1 }
  expect(database.all('SELECT seq, payload, creator_id FROM changes ORDER BY seq')).toEqual([
    { seq: 2, payload: '{"notes":"lunch"}', creator_id: 'dad' },
    { seq: 3, payload: JSON.stringify(left), creator_id: 'mum' },
    { seq: 4, payload: '{"notes":"lunch","is_deleted":1}', creator_id: 'dad' },
  ])
  database.close()
})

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

test('a key that a full disk has left empty is made anew', () => {
  const database = openDatabase(folder)
  writeFileSync(join(folder, 'sealing.key'), '')
  const sealed = seal(database, Buffer.from('secret'))
  expect(statSync(join(folder, 'sealing.key'))).toMatchObject({ size: 32, mode: 0o100600 })
  expect(unseal(database, sealed).toString()).toBe('secret')
  database.close()
})

test('what was added to budgets stays, and leaves their changes', () => {
  const file = openFormer(MIGRATIONS.findIndex((migration) => migration.includes('TABLE budget_adjustments')))
  const adjustments = [1, 2].map((place) => ({
    id: `${place}`,
    budget_id: 'food',
    delta_minor: place,
    reason: '聚会',
    created_at: '2026-05-02',
  }))
  const budget = { id: 'food', amount_minor: 5, adjusted_minor: 3 }
  file.exec(`INSERT INTO books (id, name, currency, created_at) VALUES ('b', '家', 'CNY', '')`)
  const add =
    file.prepare(`INSERT INTO changes (book_id, seq, entity_type, entity_id, action, payload, replaced_by)
    VALUES ('b', ?, 'budget', 'food', 'UPDATE', ?, ?)`)
  add.run(1, JSON.stringify({ ...budget, adjustments: adjustments.slice(1) }), 2)
  add.run(2, JSON.stringify({ ...budget, adjustments }), null)
  file.close()

  const database = openDatabase(folder)
  expect(database.all('SELECT * FROM budget_adjustments')).toEqual(
    adjustments.map((adjustment) => ({ ...adjustment, book_id: 'b' })),
  )
  expect(database.all('SELECT payload FROM changes')).toEqual(
    [1, 2].map(() => ({ payload: JSON.stringify(budget) })),
  )
  database.close()
})
