/*
 * Checks how useBadges merges three sources: records on the device, progress reported by the
 * server, and badges already stored as unlocked. Each test prepares its sources, awaits
 * loadAndEvaluateBadges and only then reads the refs. Together they show that a known server value
 * outranks the records, and that a stored unlock survives a failed request.
 */
import { beforeEach, expect, test } from 'vitest'
import { addDays } from '@/ledger/dates'
import { createTransaction } from '@/link/records/entries'
import { answerRequests, emptyDevice, refusal, signInHere } from '@/link/test-household'
import { progressText } from './badge-texts'
import { useBadges } from './use-badges'

/**
 * Called once for the whole file, so the tests share these refs and each must load again before it
 * reads them.
 */
const { allBadges, loadAndEvaluateBadges, totalUnlocked, unlockPercentage, equippedSlots } = useBadges()
const badge = (id: string) => allBadges.value.find((one) => one.id === id)!
const UNKNOWN = '当前数据不足，暂无法核验此条件'

/**
 * The server's own totals are zero, so a streak seen in a test comes from the records or from
 * badge_progress. The slots travel as JSON text, not as an object.
 */
function answerWith(badge_progress: object, slots = '{}') {
  return answerRequests({
    'GET /api/user/profile-stats': {
      continuous_punch_days: 2,
      badge_stats: { total_days: 0, total_transactions: 0, max_streak_days: 0, badge_progress },
    },
    'GET /api/preferences': { equipped_badge_slots: slots, equipped_badge_revision: 1 },
    'PUT /api/preferences': { equipped_badge_revision: 2 },
  })
}

/**
 * One record a day without a gap makes a streak as long as count: 7 from 2026-03-05 reaches
 * 2026-03-11.
 */
async function recordDays(first: string, count: number) {
  for (let day = 0; day < count; day++) {
    await createTransaction({
      type: 'EXPENSE',
      amount: 12,
      trans_date: addDays(first, day),
      trans_time: '12:00:00',
    })
  }
}

beforeEach(async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
})

test('a week of records lights the badge of the week', async () => {
  await recordDays('2026-03-05', 7)
  answerWith({})
  await loadAndEvaluateBadges()
  expect(badge('s7')).toMatchObject({ unlocked: true, currentProgress: 7, percent: 100 })
  // 7 of 21 is 33.3 percent, shown as 33.
  expect(badge('s21')).toMatchObject({ unlocked: false, currentProgress: 7, percent: 33 })
  expect(progressText(badge('s21'))).toBe('连续记录 7/21 天')
  // 5 of the 56 badges listed in medal.test.ts are 8.9 percent, rounded to 9.
  expect([totalUnlocked.value, unlockPercentage.value]).toEqual([5, 9])
  // The days of check-ins stay what they are.
  expect(JSON.parse(localStorage.getItem('cq_profile_stats_user-1:b:book-1')!)).toMatchObject({
    continuous_punch_days: 2,
    badge_stats: { max_streak_days: 7 },
  })
})

test('what the server knows counts, and what nobody knows is said', async () => {
  await recordDays('2026-03-05', 9)
  answerWith({
    s7: { current: 3, known: true, evidence: '云端' },
    asset_accounts: { current: 5, known: true, evidence: '云端' },
    asset_balance: { current: '9', known: true, evidence: '' },
    asset_save: { current: 0, known: false, evidence: '还没有储蓄目标' },
  })
  await loadAndEvaluateBadges()
  // The server's 3 wins over the 9 days recorded here, and 3 of 7 is 42.9 percent, rounded to 43.
  expect(badge('s7')).toMatchObject({ unlocked: false, currentProgress: 3, percent: 43 })
  // The reported 5 is cut to 3, so progress doesn't run past the goal.
  expect(badge('asset_accounts')).toMatchObject({ unlocked: true, currentProgress: 3 })
  // A current that is text, here '9', is not accepted as a number: the badge counts as unknown
  // even though known is true.
  expect(badge('asset_balance')).toMatchObject({
    unlocked: false,
    currentProgress: 0,
    progressEvidence: UNKNOWN,
  })
  expect(badge('asset_save')).toMatchObject({ progressKnown: false, progressEvidence: '还没有储蓄目标' })
  // The server sent nothing for asset_debt, so it gets the general text, while asset_save keeps
  // the reason it was sent.
  expect([progressText(badge('asset_save')), badge('asset_debt').progressEvidence]).toEqual([
    '条件待核验',
    UNKNOWN,
  ])
})

test('a badge once lit stays lit, also without a server', async () => {
  localStorage.setItem('cq_unlocked_badges_v2_user-1', '["v500","given-up"]')
  answerRequests({ 'GET /api/user/profile-stats': refusal(503) })
  await loadAndEvaluateBadges()
  expect(badge('v500')).toMatchObject({ unlocked: true, currentProgress: 500 })
  // The stored list is written back without the id that matches no badge.
  expect(localStorage.getItem('cq_unlocked_badges_v2_user-1')).toBe('["v500"]')
})

test('a badge that no longer exists is taken off', async () => {
  const sent = answerWith({}, '{"main":"given-up","sub_2":"v1"}')
  await loadAndEvaluateBadges()
  // The values come in the order main, sub_1, sub_2: the unknown id in main becomes null and v1
  // keeps its place.
  expect(Object.values(equippedSlots.value)).toEqual([null, null, 'v1'])
  // Loading clears the slot on the device only; nothing is saved to the server.
  expect(sent.some(({ method }) => method === 'PUT')).toBe(false)
})
