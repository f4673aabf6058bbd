import { expect, test } from 'vitest'
import { startHousehold } from '../testing/household'
import { openDatabase } from '../database/database'
import { readDue } from './due'

const household = await startHousehold()
const { user, bookId, put } = await household.register()

/** What the plans of a person will book in 2026, seen from the middle of May. */
async function sumDue(plans: object[]) {
  const { status } = await put(`/api/preferences/scheduled-plans?book_id=${bookId}`, plans)
  expect(status).toBe(200)
  const database = openDatabase(household.dataFolder)
  const book = { id: bookId, user_id: user.id, currency: 'CNY' } as Parameters<typeof readDue>[1]
  const year = { first: '2026-01-01', last: '2026-12-31', today: '2026-05-15' } as Parameters<
    typeof readDue
  >[2]
  const begun = process.cpuUsage()
  const due = readDue(database, book, year, [])
  const { user: worked } = process.cpuUsage(begun)
  database.close()
  return { amounts: due.map(([, amount]) => Number(amount)), seconds: worked / 1e6 }
}

const plan = { id: 'x', type: 'EXPENSE', amount: '0.01', enabled: true, cycle: 'MONTHLY', dayOfCycle: 31 }

test('a plan falls due on its days from tomorrow on, and thousands of them hold up nobody', async () => {
  const { amounts } = await sumDue([
    plan,
    { ...plan, dayOfCycle: '15' },
    { ...plan, start_date: '2026-11-30' },
    { ...plan, cycle: 'WEEKLY', dayOfCycle: 7 },
    { ...plan, cycle: 'WEEKLY', dayOfCycle: '6', start_date: '2026-12-20' },
    { ...plan, cycle: 'DAILY' },
  ])
  expect(amounts).toEqual([8, 7, 2, 33, 1, 230])
  expect((await sumDue(Array.from({ length: 9_000 }, () => plan))).seconds).toBeLessThan(0.5)
})
