import { Type, type Static } from 'typebox'

/** An expense or income that comes again and again, and that each period books once. */
export interface ScheduledPlan {
  id: string
  title: string
  icon?: string
  type: 'EXPENSE' | 'INCOME'
  /** In the main unit of the book's currency, as it was typed. */
  amount: string | number
  /** The names are for the eye; where there is an id, the id counts. */
  category?: string
  category_id?: string
  account?: string
  account_id?: string
  cycle: 'MONTHLY' | 'WEEKLY' | 'DAILY'
  /** A day of the month, or of the week from Monday (1) to Sunday (7). */
  dayOfCycle: string | number
  enabled: boolean
  book_id?: string
  timezone?: string
  /** Nothing is booked for an earlier day. */
  start_date?: string
  /** The last periods booked elsewhere, when the server's list says so: `YYYY-MM-DD`, `YYYY-Www` and `YYYY-MM`. */
  lastRunDate?: string
  lastRunWeek?: string
  lastRunMonth?: string
}

/** Only the devices run plans. The server keeps their list as it is, whatever a later device may write into it. */
export type ScheduledPlans = Static<typeof ScheduledPlans>
export const ScheduledPlans = Type.Array(Type.Object({ id: Type.String() }), {
  otherwise: '定时计划内容无效',
})
