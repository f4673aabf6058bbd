/*
 * Checks what the device remembers of points and check-ins as the day changes. Kept answers carry
 * the date they were stored on, and the check-in marks are written along with them, so moving the
 * clock decides what still counts.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, signInHere } from '../test-household'
import { fetchPointsCalendar, getPointsCenter, keepPointsCenter } from './points'

const CENTER = {
  points: 20,
  has_punched_today: true,
  continuous_punch_days: 3,
  makeup_card_count: 0,
  exchange_catalog: [],
  tasks: [{ id: 'task_record_bill', completed: true, completed_count: 1 } as const],
}

const MARKS = ['cq_last_punch_date', 'cq_last_punch_date_user-1']
const marks = () => MARKS.map((key) => localStorage.getItem(key))

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  // In UTC this is still 1 May, so a date not taken in local time would show. The returned
  // function runs after each test.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-02T00:30+08:00') })
  return () => vi.useRealTimers()
})

test('the marks of the last check-in follow what the server says of today, and keep an older day', () => {
  keepPointsCenter(CENTER)
  expect(marks()).toEqual(['2026-05-02', '2026-05-02'])
  localStorage.setItem(MARKS[0]!, '2026-05-01')
  // Only a mark that bears today's date is removed, so the one set back to 1 May survives.
  keepPointsCenter({ ...CENTER, has_punched_today: false })
  expect(marks()).toEqual(['2026-05-01', null])
})

test('yesterday’s deeds do not count today, and a calendar brings what is newer', async () => {
  keepPointsCenter(CENTER)
  vi.setSystemTime(new Date('2026-05-03T00:30+08:00'))
  // Points and streak outlive the day; the check-in and the tasks do not.
  expect(getPointsCenter()).toEqual({ ...CENTER, has_punched_today: false, tasks: [] })

  const news = { continuous_punch_days: 9, makeup_card_count: 2 }
  answerRequests({
    'GET /api/points/calendar': { data: { punched_dates: [], total_punched_in_month: 0, ...news } },
  })
  await fetchPointsCalendar('2026-05')
  expect(getPointsCenter()).toMatchObject({ points: 20, has_punched_today: false, ...news })
})
