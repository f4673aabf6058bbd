/*
 * Plays canned server answers to the notice list: a test sets what the server says next, loads,
 * and compares the list that comes back or the live values. Each test starts on an emptied device
 * with someone signed in, since without a token the server is not asked. The live values are read
 * after nextTick, the returned list at once.
 */
import { nextTick } from 'vue'
import { beforeEach, expect, test } from 'vitest'
import { answerRequests, emptyDevice, later, refusal, signInHere } from '../test-household'
import {
  claimNotificationBenefit,
  hasUnread,
  loadNotifications,
  markAllAsRead,
  markAsRead,
  notifications,
  unreadCount,
} from './notices'

const ACTIVE = 'GET /api/notifications/active'
const GIFT = { points: 5, ai_points: 0, is_claimed: false, is_expired: false }

const notice = (id: string, day = 1, more = {}) => ({
  id,
  title: id,
  content: '',
  category: 'SYSTEM',
  sent_at: `2026-05-${String(day).padStart(2, '0')}T08:00:00Z`,
  ...more,
})
const idsOf = (list: { id: string }[]) => list.map(({ id }) => id)

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  await nextTick()
})

test('notices stay, newest first, when the server is asked for fewer, or says nothing at all', async () => {
  // The second notice has no id, so it is not stored.
  const sent = answerRequests({ [ACTIVE]: [notice('old', 1), { title: 'nameless' }] })
  await loadNotifications(10)
  expect(sent[0]!.query).toEqual({ limit: '10' })
  answerRequests({ [ACTIVE]: [notice('new', 2)] })
  // One notice for a limit of 1 is a full answer. It speaks only for what is later than 2 May, so
  // the notice of 1 May stays.
  expect(idsOf(await loadNotifications(1))).toEqual(['new', 'old'])
  for (const answer of [refusal(500), () => Promise.reject(new TypeError('Failed to fetch'))]) {
    answerRequests({ [ACTIVE]: answer })
    expect(idsOf(await loadNotifications())).toEqual(['new', 'old'])
  }
})

test('what was taken back vanishes', async () => {
  const [first, second, third, fourth] = ['1', '2', '3', '4'].map((id) => notice(id, Number(id)))
  answerRequests({ [ACTIVE]: [fourth, third, second, first] })
  await loadNotifications()
  // Two notices for a limit of 2 reach back to day 2. Notice 3 is later than that and was left
  // out, so it goes; notice 1 is older and stays.
  answerRequests({ [ACTIVE]: [fourth, second] })
  expect(idsOf(await loadNotifications(2))).toEqual(['4', '2', '1'])
  // No notices for the default limit of 50 is an answer that was not cut short, so it speaks for
  // all times and clears the list.
  answerRequests({ [ACTIVE]: [] })
  expect(await loadNotifications()).toEqual([])
})

test('the newest hundred are kept', async () => {
  // These are 101 days from 1 January on, and their text serves as the ids. The first is the
  // oldest and falls out.
  const times = Array.from({ length: 101 }, (_, number) => new Date(Date.UTC(2026, 0, 1 + number)))
  answerRequests({ [ACTIVE]: times.map((time) => notice(`${time}`, 1, { sent_at: time.toISOString() })) })
  expect(idsOf(await loadNotifications())).toEqual(times.slice(1).reverse().map(String))
})

test('what was read is no news, also when it was read before it came', async () => {
  // A mark needs only the id, not a notice in the list. Of the three that arrive, two are left
  // unread.
  markAsRead('early')
  answerRequests({ [ACTIVE]: [notice('early'), notice('one'), notice('two')] })
  await loadNotifications()
  await nextTick()
  expect(unreadCount.value).toBe(2)
  markAllAsRead()
  await nextTick()
  expect(hasUnread.value).toBe(false)
})

test('a gift that was claimed stays so, until the server says otherwise', async () => {
  answerRequests({
    [ACTIVE]: [notice('gift', 1, { reward: GIFT })],
    'POST /api/notifications/gift/claim': { message: '已领取 5 积分' },
  })
  await loadNotifications()
  expect(await claimNotificationBenefit('gift')).toEqual({ message: '已领取 5 积分' })
  // This answer has no reward, so the stored one is carried over together with its claimed mark.
  answerRequests({ [ACTIVE]: [notice('gift')] })
  expect((await loadNotifications())[0]!.reward).toEqual({ ...GIFT, is_claimed: true })

  answerRequests({ 'POST /api/notifications/gift/claim': refusal(409, { detail: '这份福利已经领取过了' }) })
  await expect(claimNotificationBenefit('gift')).rejects.toThrow('这份福利已经领取过了')
})

test('nobody sees the notices of the person before them', async () => {
  // The answer is held back until the second person has signed in. The list's key was taken before
  // the request, so the late notice goes to the first person's list.
  const answer = later<object>()
  answerRequests({ [ACTIVE]: () => answer.promise })
  const loading = loadNotifications()
  await signInHere({ userId: 'user-2', token: 'token-2' })
  answer.settle([notice('for user 1')])
  await loading
  answerRequests({ [ACTIVE]: [] })
  expect(await loadNotifications()).toEqual([])
  await nextTick()
  expect(notifications.value).toEqual([])
})
