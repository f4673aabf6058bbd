/*
 * Tests the worn badges through useBadges, from choosing a slot to agreeing with the server. A
 * small server in memory keeps slots and a revision, and can be away, lose a reply or be changed
 * from another device. The tests set up device storage and sign-in anew each time, act, wait until
 * the sync settles, and then compare what is worn, what is stored and what was sent.
 */
import { beforeEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import type { UserPreferences } from '@/protocol/preferences'
import { logout } from '@/link/login/change-login'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '@/link/test-household'
import { BADGE_ROWS } from './badge-rows'
import { showStandings } from './catalogue'
import { normalizeBadgeSlots } from './slot-state'
import { useBadges } from './use-badges'

const badges = useBadges()
/**
 * In slot order: main, sub_1, sub_2.
 */
const worn = () => Object.values(badges.equippedSlots.value)
const state = () => JSON.parse(localStorage.getItem('cq_badge_slot_state:u:user-1')!)
const drafts = () =>
  Object.keys(localStorage).filter((key) => key.startsWith('cq_badge_slot_draft:u:user-1:'))
/**
 * Waits for the status and the stored state alike, since the state is saved before the status is
 * told.
 */
const settled = () => until(() => badges.slotSyncStatus.value === 'idle' && !state().pending)

/** Keeps the slots as the household's server does. `lose` lets a reply get lost after the change was made. */
function openServer(slots: (string | null)[] = [], revision = 0) {
  const server = { lose: false, isAway: false, revision, slots: textOf(slots) }
  const answer = (): UserPreferences => ({
    equipped_badge_slots: server.slots,
    equipped_badge_revision: server.revision,
  })
  const sent = answerRequests({
    'GET /api/preferences': () => (server.isAway ? refusal(503) : answer()),
    'PUT /api/preferences': ({ body }: { body: UserPreferences }) => {
      // A change must name the revision it is based on; any other is refused as a conflict and
      // leaves the server as it was.
      if (body.expected_badge_revision !== server.revision) return refusal(409)
      Object.assign(server, { slots: body.equipped_badge_slots, revision: server.revision + 1 })
      // The change has already been made here, so the device sees a failure although the server
      // holds the new slots.
      return server.lose ? refusal(502) : answer()
    },
  })
  const changes = () => sent.filter(({ method }) => method === 'PUT')
  // Plays the other device: new slots and the next revision, without a request that `changes`
  // would count.
  const wear = (...elsewhere: (string | null)[]) =>
    Object.assign(server, { slots: textOf(elsewhere), revision: server.revision + 1 })
  return { server, changes, wear }
}

/**
 * Names all three slots in a fixed order, so that texts can be compared with what the device
 * sends, character by character.
 */
const textOf = ([main = null, sub_1 = null, sub_2 = null]: (string | null)[]) =>
  JSON.stringify({ main, sub_1, sub_2 })

/**
 * Replaces the user's standings as a whole: badges not named here are no longer lit.
 */
function light(user: string, ...ids: string[]) {
  const lit = { unlocked: true, currentProgress: 1, percent: 100, progressKnown: true, progressEvidence: '' }
  showStandings(user, Object.fromEntries(ids.map((id) => [id, lit])))
}

/** Days in a row with records; check-ins count for nothing here. */
const keepStreak = (max_streak_days: number) =>
  localStorage.setItem(
    'cq_profile_stats_user-1:b:book-1',
    JSON.stringify({ continuous_punch_days: 30, badge_stats: { max_streak_days } }),
  )

// Five lit badges open the second slot from the start, whatever the streak.
beforeEach(async () => {
  emptyDevice()
  await signInHere()
  light('user-1', 's1', 's3', 's7', 'v1', 'v100')
})

// Ids are trimmed, a repeated one keeps its first slot, and values that aren't text or slots that
// don't exist are dropped.
test.each([
  [{ main: ' s7 ', sub_1: 's7', sub_2: '' }, ['s7', null, null]],
  [{ main: 7, sub_2: 'v1', other: 's1' }, [null, null, 'v1']],
  [null, [null, null, null]],
  ['s7', [null, null, null]],
])('%j reads as %j', (stored, slots) => expect(Object.values(normalizeBadgeSlots(stored))).toEqual(slots))

test('a badge that is worn elsewhere moves, and one without a place takes the first', async () => {
  openServer()
  expect(badges.equipToSlot('s7', 'main')).toEqual({ success: true })
  badges.equipToSlot('s7', 'sub_1')
  await nextTick()
  expect(worn()).toEqual([null, 's7', null])
  // With s7 in sub_1, s1 takes main and s3 takes sub_2; v1 finds nothing empty and replaces s1 in
  // main.
  for (const id of ['s1', 's3', 'v1']) badges.equipBadge(id)
  await nextTick()
  expect(worn()).toEqual(['v1', 's7', 's3'])
  expect(badges.equippedBadge.value?.title_reward).toBe('🚩 破冰启航')
  badges.unequipBadge('v1')
  badges.unequipSlot('sub_2')
  await nextTick()
  // With main empty, the badge in sub_1 is the first one worn and gives the title.
  expect([worn(), badges.equippedBadge.value?.id]).toEqual([[null, 's7', null], 's7'])
  await settled()
})

test('the second slot opens after seven days in a row, or with the fifth badge', async () => {
  openServer()
  const locked = { success: false, message: '该槽位未解锁：连记7天 或 点亮5枚解锁' }
  // Six days and four badges: both conditions are missed by one.
  keepStreak(6)
  light('user-1', 's1', 's3', 'v1', 'v100')
  expect(badges.equipToSlot('s1', 'sub_1')).toEqual(locked)
  expect(badges.equipToSlot('s7', 'main')).toEqual({ success: false, message: '该勋章尚未解锁，暂无法佩戴' })
  badges.equipBadge('s1')
  badges.equipBadge('s3')
  await nextTick()
  // s3 passes over the locked sub_1 and lands in sub_2.
  expect(worn()).toEqual(['s1', null, 's3'])
  // Still four badges, so it is the seventh day alone that opens the slot.
  keepStreak(7)
  await settled()
  expect(badges.equipToSlot('v1', 'sub_1')).toEqual({ success: true })
  await settled()
})

test('what was changed offline is sent later, and only the last of it', async () => {
  const { server, changes } = openServer(['v1'], 4)
  await badges.syncBadgesWithCloud()
  expect(worn()).toEqual(['v1', null, null])

  server.isAway = true
  for (const id of ['s1', 's3', 's7']) badges.equipToSlot(id, 'main')
  await until(() => badges.slotSyncStatus.value === 'error')
  // Each change keeps a draft under an id of its own, hence three.
  expect([badges.slotSyncMessage.value, drafts().length]).toEqual(['本机佩戴已保存，联网后可重试同步。', 3])

  server.isAway = false
  await badges.syncBadgesWithCloud()
  // One request for three changes, based on revision 4, the last one the server told.
  expect(changes().map(({ body }) => body)).toEqual([
    { equipped_badge_slots: textOf(['s7']), expected_badge_revision: 4 },
  ])
  // The server moved from 4 to 5. Settling forgets only the draft that was sent, so two of the
  // three remain.
  expect([state().revision, drafts().length, badges.slotSyncMessage.value]).toEqual([5, 2, ''])
})

test('a change made while another one is being sent follows at once', async () => {
  const { changes } = openServer()
  badges.equipToSlot('s1', 'main')
  // The first change must be on its way before the second is made, or both would go out as one.
  await until(() => changes().length > 0)
  badges.equipToSlot('s3', 'sub_2')
  await settled()
  // The reply to the first finds another draft id in the state, so the slots stay pending on the
  // new revision and are sent again.
  expect(changes().map(({ body }) => body.equipped_badge_slots)).toEqual([
    textOf(['s1']),
    textOf(['s1', null, 's3']),
  ])
})

// The other device brings the server from 5 to 6. Taking the cloud's slots leaves it there;
// sending the local ones makes it 7.
test.each([
  ['cloud', ['v1', null, null], 6],
  ['local', ['s7', null, null], 7],
] as const)(
  'when both devices have changed what is worn, the person decides: %s',
  async (choice, slots, revision) => {
    const { server, changes, wear } = openServer([], 5)
    await badges.syncBadgesWithCloud()
    server.isAway = true
    badges.equipToSlot('s7', 'main')
    await until(() => badges.slotSyncStatus.value === 'error')
    wear('v1')
    server.isAway = false
    // Asking again must not settle the conflict by itself, nor send anything.
    for (const _ of ['once', 'and again']) {
      await badges.syncBadgesWithCloud()
      expect(badges.slotSyncStatus.value).toBe('conflict')
      expect(badges.slotSyncMessage.value).toMatch(/^另一设备已调整佩戴/)
    }
    expect([worn(), changes()]).toEqual([['s7', null, null], []])

    server.isAway = true
    // While the server can't be asked, the choice fails and the device keeps what it wears.
    await expect(badges.resolveSlotConflict(choice)).rejects.toThrow()
    expect(worn()).toEqual(['s7', null, null])
    server.isAway = false
    await badges.resolveSlotConflict(choice)
    expect([worn(), server.revision, state().revision, state().pending]).toEqual([
      slots,
      revision,
      revision,
      false,
    ])
  },
)

// The server holds s7 at revision 1 while the device still counts from 0. Without a further change
// the slots are equal and simply settle; with s3 on top, the remembered `sent` matches the
// server's slots, so s3 goes out on revision 1.
test.each([[[]], [['s3']]])('a lost reply is no conflict, also when %j followed', async (changedAfter) => {
  const { server } = openServer()
  server.lose = true
  badges.equipToSlot('s7', 'main')
  await until(() => badges.slotSyncStatus.value === 'error')
  server.isAway = true
  for (const id of changedAfter) badges.equipToSlot(id, 'main')
  server.isAway = server.lose = false
  await badges.syncBadgesWithCloud()
  expect([badges.slotSyncStatus.value, worn(), server.slots]).toEqual([
    'idle',
    [changedAfter[0] ?? 's7', null, null],
    textOf([changedAfter[0] ?? 's7']),
  ])
})

test('a copy of the preferences is not the word of the server', async () => {
  const { server, wear } = openServer(['v1'], 1)
  await badges.syncBadgesWithCloud()
  badges.equipToSlot('s7', 'main')
  await settled()
  // This copy has a higher revision and empty slots; a sync that trusted it would take off s7.
  localStorage.setItem(
    'cq_user_preferences:u:user-1:b:book-1',
    JSON.stringify({ equipped_badge_slots: textOf([]), equipped_badge_revision: 9 }),
  )
  server.isAway = true
  await badges.syncBadgesWithCloud()
  expect([worn(), badges.slotSyncStatus.value]).toEqual([['s7', null, null], 'idle'])
  server.isAway = false
  wear('v100')
  await badges.syncBadgesWithCloud()
  expect(worn()).toEqual(['v100', null, null])
})

test('the next user sees their own badges, and a late answer is nobody’s', async () => {
  openServer(['v1'], 1)
  await badges.syncBadgesWithCloud()
  const reply = later<UserPreferences>()
  const sent = answerRequests({ 'GET /api/preferences': () => reply.promise })
  const late = badges.syncBadgesWithCloud()
  // The request must have left under the first user before the logout.
  await until(() => sent.length > 0)
  logout()
  expect([worn(), badges.totalUnlocked.value]).toEqual([[null, null, null], 0])
  await signInHere({ userId: 'user-2', token: 'token-2', bookId: 'book-2' })
  // An answer meant for user-1 arrives while user-2 is signed in, and must change neither.
  reply.settle({ equipped_badge_slots: textOf(['s7']), equipped_badge_revision: 8 })
  await late
  expect([worn(), badges.totalUnlocked.value]).toEqual([[null, null, null], 0])
  await signInHere()
  expect(worn()).toEqual(['v1', null, null])
})

test('slots kept without a revision are based on what the server last said', () => {
  // The revision is text, not a whole number, so this state is passed over and the copy of the
  // preferences is read instead.
  localStorage.setItem('cq_badge_slot_state:u:user-1', '{"revision":"3"}')
  localStorage.setItem(
    'cq_user_preferences:u:user-1:b:book-1',
    JSON.stringify({ equipped_badge_slots: textOf(['v1']), equipped_badge_revision: 2 }),
  )
  light('user-1', 's1')
  expect(worn()).toEqual(['v1', null, null])
})

test('there are 56 badges, each with a name of its own', () => {
  expect(badges.allBadgesCount.value).toBe(56)
  // A repeated id would make the set smaller than 56.
  expect(new Set(BADGE_ROWS.flatMap(({ badges: rows }) => rows.map(([id]) => id))).size).toBe(56)
})
