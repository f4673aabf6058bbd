import { Type, type Static } from 'typebox'
import type { WeekReward } from '@/ledger/check-ins'
import { Month } from './fields'

/** Where somebody stands with their points and the daily check-in. */
export interface PointsCenterInfo {
  /** The balance. */
  points: number
  has_punched_today: boolean
  /** How many days in a row. */
  continuous_punch_days: number
  /** Cards that make up a missed day. */
  makeup_card_count: number
  exchange_catalog: ExchangeItem[]
  tasks: PointsTask[]
  /** The usual ones when absent. */
  week_rewards?: WeekReward[]
}

/** What can be had for points. */
export interface ExchangeItem {
  id: string
  /** An emoji. */
  icon: string
  name: string
  badge: string
  description: string
  points_cost: number
}

/** What brings points each day anew. */
export interface PointsTask {
  id: 'task_record_bill' | 'task_watch_ad'
  completed: boolean
  completed_count: number
}

/** The check-ins of a month. */
export interface PunchCalendar {
  punched_dates: string[]
  total_punched_in_month: number
  continuous_punch_days: number
  makeup_card_count: number
}

export const PunchCalendarQuestion = Type.Object({ month: Month })
export type PunchCalendarQuestion = Static<typeof PunchCalendarQuestion>

export const RetroactivePunch = Type.Object({
  date: Type.String(),
  /** Otherwise it is paid with points. */
  use_card: Type.Boolean(),
})
export type RetroactivePunch = Static<typeof RetroactivePunch>

export const PointsExchange = Type.Object({ item_id: Type.String() })
export type PointsExchange = Static<typeof PointsExchange>

export const AdReward = Type.Object({ ticket: Type.String() })
export type AdReward = Static<typeof AdReward>

export const PointsPageQuestion = Type.Object({
  /** From 1. */
  page: Type.Optional(Type.Integer({ minimum: 1 })),
  page_size: Type.Optional(Type.Integer({ minimum: 1, maximum: 100 })),
})
export type PointsPageQuestion = Static<typeof PointsPageQuestion>

export interface PointsLedgerEntry {
  id: number
  description: string
  /** `YYYY-MM-DD HH:mm` in UTC+8. */
  created_at: string
  change_amount: number
}

/** The newest first. */
export interface PointsPage {
  total: number
  items: PointsLedgerEntry[]
}
