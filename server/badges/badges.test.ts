import { expect, test } from 'vitest'
import { formatLocalMonth } from '@/ledger/calendar'
import { monthAfter, readMonth } from '@/ledger/dates'
import { openDatabase } from '../database/database'
import { openDevice } from '../testing/device'
import { startHousehold } from '../testing/household'
import { isMidAutumn, isPublicHoliday, isSpringFestival } from './festivals'

const household = await startHousehold()
const month = (ago: number) => monthAfter(formatLocalMonth(), -ago)

test.each([
  ['2025-01-27', ''],
  ['2025-01-28', 'holiday spring'],
  ['2025-01-31', 'holiday spring'],
  ['2025-02-01', ''],
  ['2020-01-24', 'holiday spring'],
  ['2026-04-05', 'holiday'],
  ['2024-04-05', ''],
  ['2024-04-04', 'holiday'],
  ['2025-05-31', 'holiday'],
  ['2025-10-06', 'holiday moon'],
  ['2020-10-01', 'holiday moon'],
  ['2026-10-03', 'holiday'],
  ['2026-10-04', ''],
])('%s is "%s"', (day, names) => {
  const festivals = { holiday: isPublicHoliday, spring: isSpringFestival, moon: isMidAutumn }
  const found = Object.entries(festivals).filter(([, isIt]) => isIt(day))
  expect(found.map(([name]) => name).join(' ')).toBe(names)
})

test('the server judges what no device can tell by its records', async () => {
  const person = await household.register()
  const progress = async (bookId = person.bookId) => {
    const { body } = await person.get(`/api/user/profile-stats?book_id=${bookId}`)
    return body.badge_stats.badge_progress
  }
  const before = await progress()
  expect(Object.keys(before)).toHaveLength(13)
  expect(Object.values<{ current: number }>(before).map(({ current }) => current)).toEqual(Array(13).fill(0))
  expect(before.asset_save).toMatchObject({ known: false, evidence: expect.stringContaining('储蓄') })

  const device = await openDevice(person)
  for (const ago of [0, 1, 2, 4]) {
    const { year, month: number } = readMonth(month(ago))
    const plan = { period_type: 'MONTH', year, month: number, amount: 100 }
    expect((await person.post(`/api/budgets/set?book_id=${person.bookId}`, plan)).status).toBe(200)
  }
  const { codes } = await device.push(
    device.event('account', 'CREATE', {
      id: 'safe',
      data: { name: '保险箱', type: 'CASH', group_type: 'CASH' },
    }),
    ...[
      { trans_date: `${month(4)}-10`, amount_minor: 10_001 },
      { trans_date: `${month(1)}-10`, amount_minor: 10_000 },
      { trans_date: '2026-02-28', trans_time: '23:00:00', amount_minor: 1 },
      { trans_date: '2025-10-06', amount_minor: 12_345_678, type: 'INCOME' as const },
    ].map((record) => device.event('transaction', 'CREATE', device.record(record))),
  )
  expect(codes).toEqual([])
  expect(await progress()).toMatchObject({
    asset_accounts: { current: 1, known: true },
    asset_budget: { current: 2 },
    asset_milestone: { current: 123_256 },
    easter_monthend: { current: 1 },
    easter_holiday: { current: 1 },
    event_moon: { current: 1 },
    event_spring: { current: 0 },
    event_anniv: { current: 0, known: true },
  })

  await household.restart(() => {
    const database = openDatabase(household.dataFolder)
    database.run(`UPDATE users SET created_at = '2025-12-31T16:00:00.000Z' WHERE id = ?`, person.user.id)
    database.close()
  })
  expect((await progress()).event_anniv.current).toBe(1)
  const abroad = (await person.post('/api/books', { name: '旅行', currency: 'JPY' })).body.id
  expect((await progress(abroad)).asset_milestone.known).toBe(false)
})
