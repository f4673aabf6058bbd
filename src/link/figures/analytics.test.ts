/*
 * Follows one report from the server's answer to the stored copy, and checks that the copy is
 * found by the full question, including a date that was filled in by default.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fetchAnalytics, getCachedAnalytics } from './analytics'
import { answerRequests, emptyDevice, refusal, signInHere } from '../test-household'

const REPORT = { total_amount: 5, avg_amount: 1, ranking: [], trend: [] }

afterEach(() => {
  vi.useRealTimers()
})

test('a report stays for the time without a network, and answers its own question only', async () => {
  emptyDevice()
  await signInHere()
  const sent = answerRequests({ 'GET /api/analytics': REPORT })
  // Only Date is faked, so real timers still run. At 15:59 UTC it is 23:59 in China, one minute
  // before the default date changes.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-01T15:59:00Z') })
  expect(await fetchAnalytics()).toEqual(REPORT)
  await fetchAnalytics('INCOME', 'custom', undefined, '2026-01-01')
  expect(sent.map(({ query }) => query)).toEqual([
    { type: 'EXPENSE', period: 'month', target_date: '2027-01-01', book_id: 'book-1' },
    { type: 'INCOME', period: 'custom', start_date: '2026-01-01', book_id: 'book-1' },
  ])

  answerRequests({ 'GET /api/analytics': refusal(500) })
  expect(await fetchAnalytics()).toEqual(REPORT)
  expect(getCachedAnalytics('EXPENSE', 'year')).toBeUndefined()
  vi.setSystemTime(new Date('2027-01-01T16:00:00Z'))
  // Without a date the question now means 2 January, which has no copy.
  expect(getCachedAnalytics()).toBeUndefined()
  expect(getCachedAnalytics('EXPENSE', 'month', '2027-01-01')).toEqual(REPORT)
})
