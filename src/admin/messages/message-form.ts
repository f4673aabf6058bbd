/*
 * Describes the form in which a message is written and turns it into what the server takes.
 * `emptyForm` gives the starting values and, through them, the type. `findGap` has to come back
 * without words before `readMessageForm` is called, since the latter checks nothing itself. Both
 * judge a gift by `readGift` and a time by `timeOf`, so what was checked is what is sent.
 */
import type { MessageCategory, MessageTarget, NewMessage } from '@/protocol/console/messages'

export type MessageForm = ReturnType<typeof emptyForm>

/**
 * A function, so that each call gives an object of its own that can be changed freely.
 */
export const emptyForm = () => ({
  title: '',
  content: '',
  category: 'REMINDER' as MessageCategory,
  target_type: 'ALL' as MessageTarget,
  target_user_phone: '',
  action_url: '',
  is_scheduled: false,
  /** A day and a minute in Beijing, as `2027-01-16T08:00`. */
  scheduled_at: '',
  has_reward: false,
  grant_points: false,
  // An empty field gives an empty text.
  reward_points: 100 as number | '',
  grant_ai_points: false,
  reward_ai_points: 200 as number | '',
  reward_expire_days: 7 as number | '',
  cover_image_url: '',
  preview_mode: false,
})

/** What is missing still, in words. */
export function findGap(form: MessageForm): string | undefined {
  // The first gap in this order is the one that is told: title, text, person, gift, time.
  if (!form.title.trim()) return '请输入消息标题'
  if (!form.content.trim()) return '请输入消息正文'
  if (form.target_type === 'USER' && !form.target_user_phone.trim()) {
    return '指定用户推送必须填写目标用户手机号或账号'
  }
  // Asks for the resulting gift and not for the ticks: a ticked kind with 0 or an empty field
  // gives nothing.
  if (form.has_reward && readGift(form).reward_type === 'NONE') return '请选择要赠送的积分或算力点数'
  if (!form.is_scheduled) return undefined
  if (!form.scheduled_at) return '请选择计划发送的预约时间'
  // A year typed as `27` is the year 27: everybody would get the message at once.
  return timeOf(form) > new Date() ? undefined : '预约时间已过，请重新选择'
}

/**
 * The fixed offset makes the result independent of the browser's zone: `2027-01-16T08:00` is
 * midnight UTC. An empty text gives an invalid date, on which `toISOString` throws.
 */
const timeOf = ({ scheduled_at }: MessageForm) => new Date(`${scheduled_at}+08:00`)

/**
 * Fields that were filled in and then switched off, such as a person before "everybody" or a time
 * before "at once", stay in the form but are not sent.
 */
export function readMessageForm(form: MessageForm): NewMessage {
  const { category, target_type } = form
  return {
    title: form.title.trim(),
    content: form.content.trim(),
    category,
    target_type,
    target_user_phone: target_type === 'USER' ? form.target_user_phone.trim() : undefined,
    action_url: form.action_url.trim() || undefined,
    scheduled_at: form.is_scheduled ? timeOf(form).toISOString() : null,
    ...readGift(form),
    reward_expire_days: form.reward_expire_days || 7,
    cover_image_url: form.cover_image_url.trim() || undefined,
  }
}

function readGift({ has_reward, grant_points, grant_ai_points, ...form }: MessageForm) {
  // An unticked kind gives false and an empty field gives '', and both end as 0.
  const reward_points = (has_reward && grant_points && form.reward_points) || 0
  const reward_ai_points = (has_reward && grant_ai_points && form.reward_ai_points) || 0
  return { reward_type: giftOf(reward_points > 0, reward_ai_points > 0), reward_points, reward_ai_points }
}

function giftOf(hasPoints: boolean, hasAiPoints: boolean): NewMessage['reward_type'] {
  if (hasPoints && hasAiPoints) return 'COMBO'
  if (hasPoints) return 'POINTS'
  return hasAiPoints ? 'AI_POINTS' : 'NONE'
}
