import { Type, type Static } from 'typebox'
import { Month } from '../fields'
import type { Guarded } from './guarded'

export type PeopleQuestion = Static<typeof PeopleQuestion>
export const PeopleQuestion = Type.Object({
  keyword: Type.Optional(Type.String()),
  role: Type.Optional(Type.Enum(['main', 'sub', 'admin'], { otherwise: '账号类型无效' })),
  /** 1 normal, 0 banned, -1 archived. */
  status: Type.Optional(Type.Enum(['1', '0', '-1'], { otherwise: '账号状态无效' })),
  page: Type.Optional(Type.Integer()),
  page_size: Type.Optional(Type.Integer()),
})

export interface PeoplePage {
  is_masked: boolean
  total: number
  page: number
  page_size: number
  total_pages: number
  items: AdminUserRow[]
}

export interface AdminUserRow {
  id: string
  username: string
  nickname: string
  role: string
  is_sub: boolean
  status: number
  book_count: number
  /** Of the books that they own, like `total_spent`. A sub-account owns none: what it has recorded itself. */
  tx_count: number
  total_spent: Guarded
  ai_points: number
  points: number
  /** Their default book. */
  book_id?: string
}

export type PersonQuestion = Static<typeof PersonQuestion>
export const PersonQuestion = Type.Object({ month: Type.Optional(Month) })

export interface AdminUserDashboard {
  user: AdminUserRow
  overview: UserDashboardOverview
}

/** One month in somebody's default book. */
export interface UserDashboardOverview {
  is_masked: boolean
  currency: string
  month_balance: Guarded
  month_income: Guarded
  month_expense: Guarded
  /** While masked, only the first few. */
  recent_transactions: PersonRecord[]
  recent_locked: boolean
  locked_count: number
  categories_breakdown: { name: string; percentage: number }[]
}

export interface PersonRecord {
  id: string
  type: string
  category_name: string
  notes: string
  trans_date: string
  account_name: string
  amount: Guarded
  currency: string
  tags?: string[]
}
