import { DAY_MS } from '@/ledger/dates'
import type { AppNotification, NoticeReward } from '@/protocol/notices'
import type { Database } from '../database/database'
import { bookPoints } from '../people/points'
import type { User } from '../people/users'
import { Refusal } from '../requests/refusal'
import { sendDue } from './send-due'

interface Notice {
  id: string
  title: string
  content: string
  category: string
  sent_at: string
  action_url: string | null
  cover_image_url: string | null
  reward_type: string
  reward_points: number
  reward_ai_points: number
  reward_expire_days: number
  is_claimed: number
}

const SENT_TO_USER = `
  SELECT *, EXISTS (SELECT 1 FROM notice_claims WHERE notice_id = id AND user_id = @user) AS is_claimed
  FROM notices
  WHERE status = 'SENT' AND (target_type = 'ALL' OR target_user_phone = @phone)`

/** What was sent to everybody or to this person, newest first. */
export function listNotices(database: Database, user: User, limit: number): AppNotification[] {
  sendDue(database)
  const query = `${SENT_TO_USER} ORDER BY sent_at DESC, id LIMIT @limit`
  return database.all<Notice>(query, { ...reader(user), limit }).map(describe)
}

/** Gives the gift of a notice, once to each person. Call it within a transaction. */
export function claimNotice(database: Database, user: User, id: string): NoticeReward {
  const notice = database.get<Notice>(`${SENT_TO_USER} AND id = @id`, { ...reader(user), id })
  if (!notice) throw new Refusal(404, '这条通知已不存在')
  const gift = rewardOf(notice)
  if (!gift) throw new Refusal(409, '这条通知没有可领取的福利')
  if (gift.is_claimed) throw new Refusal(409, '这份福利已经领取过了')
  if (gift.is_expired) throw new Refusal(409, '这份福利已过领取期限')
  const claim = 'INSERT INTO notice_claims (notice_id, user_id, claimed_at) VALUES (?, ?, ?)'
  database.run(claim, id, user.id, new Date().toISOString())
  bookPoints(database, user.id, {
    points: gift.points,
    ai_points: gift.ai_points,
    reason: `通知福利：${notice.title}`,
  })
  return gift
}

const reader = ({ id, phone }: User) => ({ user: id, phone })

function describe(notice: Notice): AppNotification {
  const { id, title, content, category, sent_at, action_url, cover_image_url } = notice
  return {
    id,
    title,
    content,
    // Operators call a promotion what its readers know as an activity.
    category: category === 'PROMOTION' ? 'ACTIVITY' : category,
    sent_at,
    action_url,
    cover_image_url,
    reward: rewardOf(notice),
  }
}

function rewardOf(notice: Notice): NoticeReward | null {
  const { reward_type, reward_expire_days: days } = notice
  const points = reward_type === 'AI_POINTS' ? 0 : notice.reward_points
  const ai_points = reward_type === 'POINTS' ? 0 : notice.reward_ai_points
  if (reward_type === 'NONE' || points + ai_points <= 0) return null
  const end = days ? Date.parse(notice.sent_at) + days * DAY_MS : undefined
  return {
    points,
    ai_points,
    expire_at: end ? new Date(end).toISOString() : null,
    is_claimed: Boolean(notice.is_claimed),
    is_expired: end !== undefined && end <= Date.now(),
  }
}
