import { beforeEach, expect, test } from 'vitest'
import { openDevice, type Device } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
let device: Device
beforeEach(async () => {
  device = await openDevice(await household.register())
})

const create = (fields = {}) => device.event('transaction', 'CREATE', device.record(fields))

/** Follows a download page by page, and tells how many rows each brought. */
async function download(path: string, more: (page: any) => string | undefined) {
  const counts: number[] = []
  for (let query: string | undefined = ''; query !== undefined;) {
    const { status, body } = await device.person.get(`/api/sync/${path}?book_id=${device.bookId}${query}`)
    expect([status, JSON.stringify(body).length < 2 ** 21]).toEqual([200, true])
    const page = body.data ?? body
    counts.push((page.changes ?? page.rows).length)
    query = page.has_more ? more(page) : undefined
  }
  return counts
}

test('a book full of long notes still reaches every device', async () => {
  const records = Array.from({ length: 9 }, () => create({ notes: '记'.repeat(100_000) }))
  expect((await device.push(...records)).codes).toEqual([])
  const total = (counts: number[]) => counts.reduce((sum, count) => sum + count, 0)

  const next = ({ next_cursor }: any) => `&cursor=${next_cursor}`
  expect(total(await download('bootstrap', next))).toBe(9)
  expect(total(await download('financial-checkpoint', next))).toBe(9)
  const changes = await download('delta', ({ latest_seq }) => `&since_seq=${latest_seq}`)
  expect(total(changes)).toBeGreaterThan(9)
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
