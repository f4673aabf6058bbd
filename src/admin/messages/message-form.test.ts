/*
 * Checks both halves of the message form: what `readMessageForm` sends and what `findGap` finds
 * missing. Each row changes a few fields of a valid message made from `emptyForm` and `WRITTEN`,
 * so a row shows only what matters to it.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { emptyForm, findGap, readMessageForm, type MessageForm } from './message-form'

// The form means Beijing time wherever the browser is. A zone with summer time would show if local
// time slipped in: 08:00 has to become 00:00 UTC, and 02:30 on the day New York skips that hour
// has to become 18:30 of the day before.
vi.stubEnv('TZ', 'America/New_York')
afterAll(() => void vi.unstubAllEnvs())

const WRITTEN = { title: ' 一月过半 ', content: ' 来看看账单\n' }
/**
 * What the untouched form gives. `toEqual` passes over keys that are undefined, so fields that are
 * left out need no mention.
 */
const SENT = {
  title: '一月过半',
  content: '来看看账单',
  category: 'REMINDER',
  target_type: 'ALL',
  scheduled_at: null,
  reward_type: 'NONE',
  reward_points: 0,
  reward_ai_points: 0,
  reward_expire_days: 7,
}

/**
 * Names no amounts, so the 100 and 200 of `emptyForm` apply.
 */
const BOTH = { has_reward: true, grant_points: true, grant_ai_points: true }

test.each<[string, Partial<MessageForm>, object]>([
  ['a message', {}, {}],
  [
    'eight in the morning',
    { is_scheduled: true, scheduled_at: '2027-01-16T08:00' },
    { scheduled_at: '2027-01-16T00:00:00.000Z' },
  ],
  [
    'a time in the hour that New York skips',
    { is_scheduled: true, scheduled_at: '2027-03-14T02:30' },
    { scheduled_at: '2027-03-13T18:30:00.000Z' },
  ],
  ['a time that was chosen before "at once"', { scheduled_at: '2027-01-16T08:00' }, {}],
  [
    'one person',
    { target_type: 'USER', target_user_phone: ' lin ' },
    { target_type: 'USER', target_user_phone: 'lin' },
  ],
  ['a person who was typed before "everybody"', { target_user_phone: 'lin' }, {}],
  [
    'a link and a cover',
    { action_url: ' coinquill://bill ', cover_image_url: ' /api/a.png ' },
    { action_url: 'coinquill://bill', cover_image_url: '/api/a.png' },
  ],
  ['a gift of both kinds', BOTH, { reward_type: 'COMBO', reward_points: 100, reward_ai_points: 200 }],
  [
    'a gift of one kind',
    { ...BOTH, grant_points: false },
    { reward_type: 'AI_POINTS', reward_ai_points: 200 },
  ],
  [
    'a gift with an empty field',
    { ...BOTH, reward_ai_points: '' },
    { reward_type: 'POINTS', reward_points: 100 },
  ],
  ['a gift that was taken out again', { ...BOTH, has_reward: false }, {}],
  [
    'a gift without days',
    { ...BOTH, reward_expire_days: '' },
    { reward_type: 'COMBO', reward_points: 100, reward_ai_points: 200 },
  ],
])('what is sent of %s', (_, written, sent) => {
  // Later spreads win: the row overrides the written text, and its expectation overrides `SENT`.
  expect(readMessageForm({ ...emptyForm(), ...WRITTEN, ...written })).toEqual({ ...SENT, ...sent })
})

// Rows with several fields also pin the order: a complete gift passes its check before the missing
// time is reported. The years 0027 and 9027 lie far from today, so the clock does not decide these
// rows.
test.each<[Partial<MessageForm>, string | undefined]>([
  [{ title: ' ' }, '请输入消息标题'],
  [{ content: '\n' }, '请输入消息正文'],
  [{ target_type: 'USER', target_user_phone: ' ' }, '指定用户推送必须填写目标用户手机号或账号'],
  [{ has_reward: true }, '请选择要赠送的积分或算力点数'],
  [{ ...BOTH, reward_points: 0, reward_ai_points: '' }, '请选择要赠送的积分或算力点数'],
  [BOTH, undefined],
  [{ ...BOTH, is_scheduled: true }, '请选择计划发送的预约时间'],
  [{ is_scheduled: true }, '请选择计划发送的预约时间'],
  [{ is_scheduled: true, scheduled_at: '0027-01-16T08:00' }, '预约时间已过，请重新选择'],
  [{ is_scheduled: true, scheduled_at: '9027-01-16T08:00' }, undefined],
  [{}, undefined],
])('with %o there is this to say: %s', (written, gap) => {
  expect(findGap({ ...emptyForm(), ...WRITTEN, ...written })).toBe(gap)
})
