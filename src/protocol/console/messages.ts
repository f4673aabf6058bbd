/*
 * Describes the messages that operators send to everybody or to one person, at once or at a set
 * time, perhaps with a gift. NewMessage is what they submit, PushNotificationTask is how it is
 * listed afterwards with its outcome, and MessagesQuestion filters that list. The three enums at
 * the top are shared by these shapes, so a value added to one reaches both the filter and the
 * rows.
 */
import { Type, type Static } from 'typebox'
import { nullable } from '../fields'

/**
 * Only the type is exported; the schema of the same name stays in this module, like the two below.
 */
export type MessageCategory = Static<typeof MessageCategory>
const MessageCategory = Type.Enum(['REMINDER', 'ANNOUNCEMENT', 'PROMOTION', 'SYSTEM'], {
  otherwise: '消息分类无效',
})

export type MessageTarget = Static<typeof MessageTarget>
const MessageTarget = Type.Enum(['ALL', 'USER'], { otherwise: '推送目标无效' })

export type MessageStatus = Static<typeof MessageStatus>
const MessageStatus = Type.Enum(['PENDING', 'SENT', 'CANCELLED', 'FAILED'], { otherwise: '任务状态无效' })

export type MessagesQuestion = Static<typeof MessagesQuestion>
export const MessagesQuestion = Type.Object({
  page: Type.Optional(Type.Integer()),
  size: Type.Optional(Type.Integer()),
  status: Type.Optional(MessageStatus),
  category: Type.Optional(MessageCategory),
  target_type: Type.Optional(MessageTarget),
  search: Type.Optional(Type.String()),
})

/**
 * Zero has to pass, since NewMessage requires both amounts even where `reward_type` is NONE.
 */
const GiftPoints = Type.Integer({ minimum: 0, maximum: 10_000, otherwise: '每种福利可填 1–10000 的整数' })

/**
 * Each field is checked by itself: the schema doesn't tie `target_user_phone` to the target USER,
 * nor the amounts to the kind of gift. Such rules need a check of their own. A new message needs 1
 * to 90 days, though a listed one may show 0.
 */
export type NewMessage = Static<typeof NewMessage>
export const NewMessage = Type.Object({
  title: Type.String({ pattern: '\\S', otherwise: '请输入消息标题' }),
  content: Type.String({ pattern: '\\S', otherwise: '请输入消息正文' }),
  category: MessageCategory,
  target_type: MessageTarget,
  /** The phone number or the name of the one person. */
  target_user_phone: Type.Optional(Type.String()),
  action_url: Type.Optional(Type.String()),
  /** Without a time it is sent at once. */
  scheduled_at: nullable(Type.String()),
  reward_type: Type.Enum(['NONE', 'POINTS', 'AI_POINTS', 'COMBO'], { otherwise: '福利种类无效' }),
  reward_points: GiftPoints,
  reward_ai_points: GiftPoints,
  reward_expire_days: Type.Integer({ minimum: 1, maximum: 90, otherwise: '领取有效期可填 1–90 天' }),
  cover_image_url: Type.Optional(Type.String()),
})

/** A message that was sent, or waits for its time. */
export interface PushNotificationTask {
  id: string
  title: string
  content: string
  category: MessageCategory
  target_type: MessageTarget
  target_user_phone: string
  action_url: string | null
  scheduled_at: string | null
  sent_at: string | null
  status: MessageStatus
  /** How many people it was sent to. */
  sent_count: number
  error_msg: string | null
  reward_type: NewMessage['reward_type']
  reward_points: number
  reward_ai_points: number
  /** 0 for a gift that waits for ever. */
  reward_expire_days: number
  cover_image_url: string | null
}

export interface PushStats {
  total_tasks: number
  sent_tasks_count: number
  pending_count: number
  total_reached: number
}

export interface MessagesPage {
  is_masked: boolean
  items: PushNotificationTask[]
  total: number
  page: number
  total_pages: number
  /** Of all there are, whatever was looked for. */
  stats: PushStats
}
