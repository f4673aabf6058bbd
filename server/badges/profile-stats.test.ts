import { expect, test } from 'vitest'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'

const household = await startHousehold()

test('opening balances and deleted records are nothing to be proud of', async () => {
  const person = await household.register()
  const device = await openDevice(person)
  const days = ['2026-05-01', '2026-05-02', '2026-05-02', '2026-05-04']
  const records = days.map((trans_date) => device.record({ trans_date }))
  const opening = device.record({ trans_date: '2026-05-03', type: 'INCOME', is_initial: 1 })
  await device.push(
    ...[...records, opening].map((record) => device.event('transaction', 'CREATE', record)),
    device.event('transaction', 'DELETE', records[3]!),
  )
  const { body } = await person.get(`/api/user/profile-stats?book_id=${person.bookId}`)
  expect(body.badge_stats).toMatchObject({ total_days: 2, total_transactions: 3, max_streak_days: 2 })
})
