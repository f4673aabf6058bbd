import { Type, type Static } from 'typebox'

export type NoticesQuestion = Static<typeof NoticesQuestion>
export const NoticesQuestion = Type.Object({
  limit: Type.Optional(Type.Integer({ minimum: 1, maximum: 100, otherwise: '每次最多读取 100 条通知' })),
})

/** What the household's operators tell everybody, or one person. */
export interface AppNotification {
  id: string
  title: string
  /** In the small markdown that `renderSimpleMarkdown` reads. */
  content: string
  /** `ANNOUNCEMENT`, `ACTIVITY`, `REMINDER`; anything else is a notice of the system. */
  category: string
  sent_at: string
  action_url?: string | null
  cover_image_url?: string | null
  reward?: NoticeReward | null
}

export interface NoticeReward {
  points: number
  ai_points: number
  /** Absent for a gift that waits for ever. */
  expire_at?: string | null
  is_claimed: boolean
  is_expired: boolean
}

export interface NoticeClaimed {
  message: string
}
