/*
 * Checks where the profile figures come from when the server answers, when it refuses, and when
 * its answer arrives too late. A refusal leads to the last stored answer, or to a count of the
 * device's own records if there is none. Some tests write the stored values directly to stage an
 * earlier day.
 */
import { beforeEach, expect, test } from 'vitest'
import { formatLocalDate } from '@/ledger/calendar'
import { setAuthToken } from '../login/change-login'
import { createTransaction } from '../records/entries'
import { fetchProfileStats } from './profile-stats'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '../test-household'

const PATH = 'GET /api/user/profile-stats'
const TODAY = formatLocalDate()
const LUNCH = { type: 'EXPENSE', amount: 12, trans_time: '12:00' } as const

beforeEach(async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
})

test('without an answer the device counts its own records', async () => {
  // Two of the three entries share a day, hence 3 transactions but 2 days.
  for (const trans_date of ['2024-05-01', '2024-05-01', '2024-05-02']) {
    await createTransaction({ ...LUNCH, trans_date })
  }
  localStorage.setItem('cq_punch_count_user-1', '7')
  answerRequests({ [PATH]: refusal(503) })
  expect(await fetchProfileStats()).toMatchObject({
    punch_count: 7,
    total_days: 2,
    total_transactions: 3,
    has_punched_today: false,
    badge_stats: { total_days: 2, total_transactions: 3, max_streak_days: 0 },
  })
})

test('the last answer stands in for the server, but yesterday’s check-in does not count today', async () => {
  const answer = {
    punch_count: 3,
    continuous_punch_days: 2,
    has_punched_today: true,
    total_days: 90,
    level: 4,
  }
  answerRequests({ [PATH]: answer })
  // The answer is stamped with the day it came, which later decides whether its check-in still
  // counts.
  expect(await fetchProfileStats()).toEqual({ ...answer, punch_status_date: TODAY })

  answerRequests({ [PATH]: refusal(503) })
  expect(await fetchProfileStats()).toMatchObject({ punch_count: 3, streak_days: 2, has_punched_today: true })

  const key = 'cq_profile_stats_user-1:b:book-1'
  // Ages the stored answer: its 90 days still hold, but has_punched_today turns false.
  localStorage.setItem(key, JSON.stringify({ ...answer, punch_status_date: '2024-05-01' }))
  localStorage.setItem('cq_last_punch_date_user-1', '2024-05-01')
  expect(await fetchProfileStats()).toMatchObject({ total_days: 90, has_punched_today: false })
})

test('an answer that comes after the sign-out is nobody’s', async () => {
  const reply = later<object>()
  const sent = answerRequests({ [PATH]: () => reply.promise })
  const stats = fetchProfileStats()
  // The sign-out must come after the request has left, or the test would not cover a late answer.
  await until(() => sent.length > 0)
  await setAuthToken()
  reply.settle({ total_days: 5 })
  expect(await stats).toMatchObject({ total_days: 0, total_transactions: 0 })
  // The late answer must not be stored either, so no profile copy is left behind.
  expect(Object.keys(localStorage).filter((key) => key.startsWith('cq_profile'))).toEqual([])
})
