import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openJournal } from '../journal/journal'
import { bookWith, type Line } from '../testing/book-with'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'
import { clearRecords } from './clear-records'
import { migrateAccount, migrateCategory } from './migrate'
import { openRecycleBin } from './recycle-bin'

const household = await startHousehold()
const person = await household.register('correct horse')
const device = await openDevice(person)
const clear = (password: string) =>
  person.post(`/api/transactions/action/clear-all?book_id=${device.bookId}`, { password })

test('whoever knows the password clears a book of its records, and only of those', async () => {
  const records = Array.from({ length: 400 }, () => device.record())
  const opening = device.record({ is_initial: 1 })
  await device.push(...[...records, opening].map((row) => device.event('transaction', 'CREATE', row)))

  expect((await clear('wrong horse')).status).toBe(400)
  expect(await liveRecords()).toHaveLength(401)

  expect(await clear('correct horse')).toMatchObject({ status: 200 })
  expect(await liveRecords()).toEqual([opening.id])
  // An empty book is a success.
  expect(await clear('correct horse')).toMatchObject({ status: 200 })
})

async function liveRecords() {
  const live = new Set<string>()
  for (const { entity_type, entity_id, action } of await device.pull()) {
    if (entity_type !== 'transaction') continue
    if (action === 'DELETE') live.delete(entity_id)
    else live.add(entity_id)
  }
  return [...live]
}

const find = (words: string) =>
  readdirSync(household.dataFolder).filter((name) =>
    readFileSync(join(household.dataFolder, name)).includes(words),
  )

test('nobody can read what was cleared, but every device learns that it is gone', async () => {
  const { event, record, transfer, push, pull, latestSeq } = device
  const since = await latestSeq()
  const lunch = record({ notes: '求婚戒指' })
  const plan = record({ notes: '求婚戒指', source_type: 'SCHEDULED', source_ref: 'schedule:ring' })
  const savings = transfer({ notes: '求婚戒指' })
  const rows = [lunch, plan, savings]
  await push(...rows.map((row) => event('transaction', 'CREATE', row)))
  const change = event('transaction', 'UPDATE', { id: lunch.id, version: 1, amount: '9000.00' })
  await push(change)
  const before = await latestSeq()
  expect(find('求婚戒指')).not.toEqual([])
  expect((await clear('correct horse')).status).toBe(200)
  expect(find('求婚戒指')).toEqual([])

  const ids = [lunch.id, plan.id, ...savings.related_ids!].sort()
  const changes = await pull(since)
  expect(changes.map(({ entity_id }) => entity_id).sort()).toEqual(ids)
  expect(changes).toMatchObject(ids.map(() => ({ action: 'DELETE', payload: null })))
  const place = { snapshot_id: 'own', seq: before, total: 9, after: '' }
  const cursor = Buffer.from(JSON.stringify(place)).toString('base64url')
  const download = `/api/sync/bootstrap?book_id=${device.bookId}&cursor=${cursor}`
  expect((await person.get(download)).body.rows.filter(({ id }: any) => ids.includes(id))).toEqual([])
  const question = { book_id: device.bookId, transaction_ids: ids, batch_ids: [savings.batch_id] }
  const { data } = (await person.post('/api/sync/recovery-snapshot', question)).body
  expect(data.transactions).toHaveLength(4)
  for (const row of data.transactions) {
    expect(row).toMatchObject({ book_id: device.bookId, version: row.id === lunch.id ? 3 : 2, is_deleted: 1 })
    expect(row).not.toHaveProperty('amount')
  }
  expect(data.batch_checks).toEqual([{ id: savings.batch_id, available: false }])

  // Whoever was away goes on with what is no longer there.
  const late = [
    event('transaction', 'CREATE', plan),
    event('transaction', 'DELETE', { id: lunch.id, version: 2 }),
    event('transaction', 'UPDATE', { id: lunch.id, version: 2, notes: '晚饭' }),
    event('transaction', 'CREATE', savings),
    event('transaction', 'CREATE', lunch),
  ]
  expect((await push(...late)).codes).toEqual(['NOT_FOUND', 'EXISTS', 'EXISTS'])
  expect(find('求婚戒指')).toEqual([])
})

test.each([
  ['an answer that is kept for a repeat', '/api/v1/quick-record', '生日蛋糕'],
  ['a draft', '/api/v1/ai/text-drafts', '跨年烟花'],
])('%s goes with the records', async (_, path, words) => {
  const said = { text: `${words} 98`, book_id: device.bookId }
  const { status } = await person.post(path, said, { 'idempotency-key': path })
  expect([status, find(words)]).toEqual([200, expect.arrayContaining(['ledger.db-wal'])])
  await clear('correct horse')
  expect(find(words)).toEqual([])
})

/** A book of several days, and a slow machine: each record takes up a portion of its own. */
function openSlowBook(more: Line[4] = {}) {
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 15))
  onTestFinished(() => void vi.restoreAllMocks())
  const days = Array.from({ length: 8 }, (_, index): Line => [`2026-05-0${index + 1}`, '餐饮', '5', '', more])
  const { database, book } = bookWith('CNY', days)
  const journal = openJournal(database, book)
  return { database, book, ...journal, listRecords: () => journal.listLive('transaction') }
}

test('what somebody records while a book is being cleared stays, also when it is corrected', async () => {
  const { database, book, listRecords, write } = openSlowBook()
  const [first, ...others] = listRecords()
  const last = others.at(-1)!
  const clearing = clearRecords(database, book)
  await setImmediate()
  write('transaction', 'CREATE', { ...last, id: 'new' })
  write('transaction', 'UPDATE', { ...last, id: 'new', notes: '面条', version: 2 })
  // What was there before goes, wherever somebody moves it.
  write('transaction', 'UPDATE', { ...last, trans_date: first!.trans_date, version: 2 })
  await clearing
  expect(listRecords().map(({ id }) => id)).toEqual(['new'])
})

test('a stop while a book is being cleared leaves no half of a transfer', async () => {
  const { database, book, listRecords } = openSlowBook({ type: 'TRANSFER', batch_id: 'rent' })
  const clearing = clearRecords(database, book)
  expect(listRecords()).toEqual([])
  await clearing
})

test('what is cleared while the recycle bin is emptied into the book stays away', async () => {
  const { database, book, listRecords, write, erase } = openSlowBook()
  const records = listRecords()
  for (const row of records) write('transaction', 'DELETE', { ...row, version: 2, is_deleted: 1 })
  const bin = openRecycleBin(database, book)
  const restoring = bin.restoreAll()
  // The first deleted comes back last.
  bin.restore(records[0]!.id)
  erase(records[0]!)
  expect(await restoring).toEqual({ restored: 7, kept: 0 })
  expect(listRecords()).toHaveLength(7)
})

test('whoever loses the right while records move moves no more of them', async () => {
  const { database, book, listLive, listRecords } = openSlowBook()
  const [source, target] = listLive('account')
  const moving = migrateAccount(database, book, {
    source_account_id: source!.id,
    target_account_id: target!.id,
  })
  await setImmediate()
  database.run(`UPDATE members SET role = 'viewer'`)
  await expect(moving).rejects.toThrow('没有修改这个账本的权限')
  const moved = listRecords().filter(({ account_id }) => account_id === target!.id)
  expect(moved.length).toBeLessThan(4)
})

test('a record moves to another category also when it is moved to another day meanwhile', async () => {
  const { database, book, listLive, listRecords, write } = openSlowBook()
  const idOf = (name: string) => listLive('category').find((row) => row.name === name)!.id
  const categories = { source_category_id: idOf('餐饮'), target_category_id: idOf('水果') }
  const moving = migrateCategory(database, book, categories)
  await setImmediate()
  write('transaction', 'UPDATE', { ...listRecords().at(-1)!, trans_date: '2026-04-30', version: 2 })
  expect(await moving).toEqual({ moved: 8, kept: 0 })
})

test('others are heard while a book is searched for records to move', async () => {
  const { database, book, listLive } = openSlowBook()
  const idOf = (name: string) => listLive('category').find((row) => row.name === name)!.id
  let heard = 0
  const moving = migrateCategory(database, book, {
    source_category_id: idOf('交通'),
    target_category_id: idOf('水果'),
  }).then(() => (heard = -heard))
  while (heard >= 0 && heard < 100) {
    await setImmediate()
    if (heard >= 0) heard += 1
  }
  expect(await moving).toBeLessThan(-5)
})
