import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { LONGEST_NOTES } from '@/ledger/records'
import { openDatabase } from '../database/database'
import { openDevice, type Device } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
let device: Device
beforeEach(async () => {
  device = await openDevice(await household.register())
})

const create = (fields = {}) => device.event('transaction', 'CREATE', device.record(fields))

/** Gives the records of the book such notes as could once be written. */
function keepOldNotes(notes: string) {
  const database = openDatabase(household.dataFolder)
  const write = `UPDATE changes SET payload = json_set(payload, '$.notes', ?) WHERE book_id = ? AND entity_type = 'transaction'`
  database.run(write, notes, device.bookId)
  database.close()
}

/** Follows a download page by page, and counts what it brings. */
async function download(path: string) {
  let count = 0
  for (let place = ''; ;) {
    const { status, body } = await device.person.get(`/api/sync/${path}?book_id=${device.bookId}${place}`)
    expect([status, JSON.stringify(body).length < 2 ** 21]).toEqual([200, true])
    const { rows, changes, has_more, next_cursor, latest_seq } = body.data ?? body
    count += (rows ?? changes).length
    if (!has_more) return count
    place = rows ? `&cursor=${next_cursor}` : `&since_seq=${latest_seq}`
  }
}

test('a book full of long notes still reaches every device', async () => {
  await device.push(...Array.from({ length: 9 }, () => create()))
  keepOldNotes('记'.repeat(100_000))
  expect(await download('bootstrap')).toBe(9)
  expect(await download('financial-checkpoint')).toBe(9)
  expect(await download('delta')).toBeGreaterThan(9)
})

test('notes from an older device lose what nobody could write today, and what a record has had stays whole', async () => {
  const since = await device.latestSeq()
  const notes = async () => (await device.pull(since)).at(-1)!.payload.notes
  const long = '🍜'.repeat(LONGEST_NOTES)
  await device.push(create({ id: 'noodles', notes: `x${long}` }))
  expect(await notes()).toBe(`x${long.slice(0, LONGEST_NOTES - 2)}`)

  keepOldNotes(long)
  const change = async (version: number, fields: object) => {
    const { codes } = await device.push(
      device.event('transaction', 'UPDATE', { id: 'noodles', version, ...fields }),
    )
    expect(codes).toEqual([])
    return notes()
  }
  expect(await change(1, { amount: '8.00', amount_minor: 800 })).toBe(long)
  expect(await change(2, { notes: `${long}🍜` })).toBe(long)
  expect(await change(3, { notes: long.slice(2) })).toBe(long.slice(2))
  expect((await device.push(create({ images: 'x'.repeat(50_000) }))).codes).toEqual(['INVALID'])
})

test('an event too large for the devices is refused for good; whatever was pushed can be asked about', async () => {
  const events = [create({ notes: 'x'.repeat(2 ** 20) }), create({ notes: 'x'.repeat(2 ** 19) })]
  const first = await device.push(...events)
  expect(first).toMatchObject({ processed: [events[1]!.sync_id], codes: ['INVALID'] })
  expect(await device.push(...events)).toEqual(first)
  for (const request of ['mutation-status', 'cancel-mutations']) {
    const question = { book_id: device.bookId, events }
    const { body } = await device.person.post(`/api/sync/${request}`, question)
    expect(body.results.map(({ state }: any) => state)).toEqual(['FAILED', 'COMPLETED'])
  }
})

test('a refused push sends each row out once, and no more than its records can have', async () => {
  const ids = Array.from({ length: 20 }, (_, place) => `row-${place}`)
  await device.push(...ids.map((id) => create({ id })))
  const since = await device.latestSeq()
  const late = ids
    .slice(0, 2)
    .flatMap((id) => [7, 8, 9].map((version) => ({ id, version, related_ids: ids })))
  const { codes } = await device.push(...late.map((row) => device.event('transaction', 'UPDATE', row)))
  expect(codes).toEqual(late.map(() => 'CHANGED'))
  expect((await device.pull(since)).map(({ entity_id }) => entity_id)).toEqual(['row-0', 'row-1'])
})

const sizeOnDisk = () =>
  readdirSync(household.dataFolder)
    .map((name) => statSync(join(household.dataFolder, name)).size)
    .reduce((sum, size) => sum + size)

test('however often a long record is told anew, it takes the room of one', async () => {
  const notes = 'x'.repeat(500_000)
  const rent = { source_type: 'SCHEDULED', source_ref: 'schedule:rent' }
  await device.push(create({ ...rent, id: 'long' }))
  keepOldNotes(notes)
  const [size, since] = [sizeOnDisk(), await device.latestSeq()]

  for (let time = 0; time < 20; time++) {
    const events = [device.event('transaction', 'UPDATE', { id: 'long' })]
    await device.person.post('/api/sync/cancel-mutations', { book_id: device.bookId, events })
  }
  const again = Array.from({ length: 20 }, () => create({ id: 'long', ...rent, notes: '' }))
  expect((await device.push(...again)).codes).toEqual([])
  expect((await device.pull(since)).at(-1)).toMatchObject({
    action: 'UPDATE',
    payload: { notes },
  })
  const remove = () => device.event('transaction', 'DELETE', { id: 'long' })
  await device.push(...Array.from({ length: 20 }, remove))
  expect(sizeOnDisk() - size).toBeLessThan(2 ** 22)
})

test('sums stay exact beyond what the database can add', async () => {
  const most = { amount_minor: Number.MAX_SAFE_INTEGER }
  const records = Array.from({ length: 1_030 }, () => create(most))
  for (let sent = 0; sent < records.length; sent += 500) {
    expect((await device.push(...records.slice(sent, sent + 500))).codes).toEqual([])
  }
  const [account] = (await device.person.get(`/api/accounts?book_id=${device.bookId}`)).body
  expect(account.current_balance_minor).toBe(String(BigInt(most.amount_minor) * -1_030n))

  const year = 'period_type=YEAR&year=2026'
  const paths = ['books', 'sync/delta', 'assets/summary', 'assets/chart', `budgets/summary?${year}`]
  const replies = paths.map((path) =>
    device.person.get(`/api/${path}${path.includes('?') ? '&' : '?'}book_id=${device.bookId}`),
  )
  expect((await Promise.all(replies)).map(({ status, body }) => body.detail ?? status)).toEqual([
    200,
    200,
    '财务合计超出安全展示范围',
    '财务合计超出安全展示范围',
    '预算合计超出安全范围',
  ])
})

test('others are heard while a long push is being booked', async () => {
  const { event, push, person, bookId } = device
  const count = async () => (await person.get(`/api/categories?book_id=${bookId}`)).body.length
  const before = await count()
  const make = (_: unknown, place: number) =>
    event('category', 'CREATE', { id: `pushed-${place}`, data: { name: `${place}`, type: 'EXPENSE' } })
  const pushing = push(...Array.from({ length: 500 }, make))
  const seen: number[] = []
  for (let made = 0; made < 500; made = (await count()) - before) seen.push(made)
  expect((await pushing).codes).toEqual([])
  expect(Math.max(...seen)).toBeGreaterThan(0)
})
