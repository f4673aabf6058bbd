import { expect, test } from 'vitest'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'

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
