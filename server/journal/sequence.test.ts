import { cpSync, rmSync } from 'node:fs'
import { expect, test } from 'vitest'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()
const { dataFolder } = household
const backup = `${dataFolder}-backup`

test.each(['before', 'after'])(
  'after an older backup came back, a change is news to a device that asks %s it',
  async (order) => {
    const device = await openDevice(await household.register())
    const create = (id: string) => device.push(device.event('transaction', 'CREATE', device.record({ id })))
    await create('saved')
    await household.restart(() => cpSync(dataFolder, backup, { recursive: true }))
    for (const id of ['lost', 'lost as well', 'and this'].map((text) => text.replaceAll(' ', '-')))
      await create(id)
    const seen = await device.latestSeq()

    await household.restart(() => {
      rmSync(dataFolder, { recursive: true })
      cpSync(backup, dataFolder, { recursive: true })
    })
    const path = `/api/sync/delta?book_id=${device.bookId}&since_seq=${seen}`
    if (order === 'before') expect((await device.person.get(path)).body.data.latest_seq).toBeGreaterThan(seen)
    await create('new')
    expect((await device.pull(seen)).map(({ entity_id }) => entity_id)).toEqual(['new'])
  },
)
