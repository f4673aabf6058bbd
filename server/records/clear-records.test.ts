import { setImmediate } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openJournal } from '../books/journal'
import { bookWith, type Line } from '../testing/book-with'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'
import { clearRecords } from './clear-records'
import { migrateCategory } from './migrate'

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

/** A book of several days, and a slow machine: each record takes up a portion of its own. */
function openSlowBook() {
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 15))
  onTestFinished(() => void vi.restoreAllMocks())
  const days = Array.from({ length: 8 }, (_, index): Line => [`2026-05-0${index + 1}`, '餐饮', '5'])
  const { database, book } = bookWith('CNY', days)
  return { database, book, ...openJournal(database, book) }
}

test('what somebody records while a book is being cleared stays', async () => {
  const { database, book, listLive, write } = openSlowBook()
  const last = listLive('transaction').at(-1)!
  const clearing = clearRecords(database, book)
  await setImmediate()
  write('transaction', 'CREATE', { ...last, id: 'new' })
  write('transaction', 'UPDATE', { ...last, notes: '面条', version: 2 })
  await clearing
  expect(listLive('transaction').map(({ id }) => id)).toEqual(['new'])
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
