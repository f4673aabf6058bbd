/*
 * Gives the console its words for the kinds, states and receivers of messages, and for what comes
 * with one. The records are typed by their unions, so a new value does not compile until it has a
 * text.
 */
import type {
  MessageCategory,
  MessageStatus,
  MessageTarget,
  PushNotificationTask,
} from '@/protocol/console/messages'

export const CATEGORIES: Record<MessageCategory, string> = {
  REMINDER: '⏰ 记账提醒',
  ANNOUNCEMENT: '📢 系统公告',
  PROMOTION: '🎁 运营活动',
  SYSTEM: '⚙️ 系统通知',
}

export const STATUSES: Record<MessageStatus, string> = {
  PENDING: '⏳ 待发送',
  SENT: '✅ 已发送',
  CANCELLED: '⛔ 已取消',
  FAILED: '❌ 失败',
}

export const TARGETS: Record<MessageTarget, string> = { ALL: '👥 全体用户', USER: '👤 指定用户' }

/** What comes with a message, in a few words each. */
export function extrasOf(task: PushNotificationTask): string[] {
  // Amounts can be set although there is no gift, so the type decides. With a gift of 100, 0 and 7
  // days, the 0 is filtered out and two texts remain.
  const hasGift = task.reward_type !== 'NONE'
  return [
    hasGift && task.reward_points && `🪙 积分 +${task.reward_points}`,
    hasGift && task.reward_ai_points && `🤖 算力 +${task.reward_ai_points}`,
    hasGift && task.reward_expire_days && `${task.reward_expire_days}天有效`,
    task.action_url && `🔗 ${task.action_url}`,
  ].filter((extra): extra is string => Boolean(extra))
}
